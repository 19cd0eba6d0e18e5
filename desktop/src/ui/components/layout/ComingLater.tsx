/** Stands where a part of the application will be. */
export const ComingLater = ({ title, text }: { title: string; text: string }) => (
  <div className="flex size-full flex-col items-center justify-center gap-1 p-8 text-center text-balance">
    <h1 className="text-lg font-semibold text-ink-800">{title}</h1>
    <p className="text-ink-500">{text}</p>
  </div>
);
