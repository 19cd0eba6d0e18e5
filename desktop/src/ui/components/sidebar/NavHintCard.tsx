interface NavHintCardProps {
  id?: string;
  title: string;
  description: string;
}

/** Says what a rail button leads to while the pointer rests on it; the button's wrapper is the `group`. */
export const NavHintCard = ({ id, title, description }: NavHintCardProps) => (
  <div
    id={id}
    role="tooltip"
    className="pointer-events-none invisible absolute top-1/2 left-full z-50 ml-2.5 w-56 -translate-y-1/2 group-first:top-0 group-first:translate-y-0 group-last:top-auto group-last:bottom-0 group-last:translate-y-0 rounded-xl bg-raised px-3 py-2.5 text-left text-base text-wrap text-ink-600 opacity-0 shadow-float transition-[opacity,visibility] group-hover:visible group-hover:opacity-100 group-hover:delay-300"
  >
    <div className="font-medium text-ink-900">{title}</div>
    <div>{description}</div>
  </div>
);
