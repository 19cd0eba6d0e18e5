/** A field's name with a word on how to fill it in. */
export const OptionalLabel = ({ text, note = 'optional' }: { text: string; note?: string }) => (
  <>
    {text} <span className="font-normal text-ink-500">({note})</span>
  </>
);
