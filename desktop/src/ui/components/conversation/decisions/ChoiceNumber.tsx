/** The key that leads to a choice. */
export const ChoiceNumber = ({ number }: { number: number }) =>
  number < 10 && (
    <span
      aria-hidden="true"
      className="inline-grid size-[18px] shrink-0 place-items-center rounded-xs border border-line font-sans text-xs text-ink-500 tabular-nums group-focus-within/decision:border-line-strong"
    >
      {number}
    </span>
  );
