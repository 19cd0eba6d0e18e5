interface HtmlSourceViewProps {
  content: string;
}

export function HtmlSourceView({ content }: HtmlSourceViewProps) {
  const lineCount = content.split('\n').length;
  return (
    <section
      aria-label="Code"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling area must be reachable by keyboard.
      tabIndex={0}
      className="flex min-h-0 flex-1 gap-3 overflow-auto p-3 font-mono text-sm/[18px] outline-offset-[-2px]"
    >
      <pre
        aria-hidden="true"
        className="shrink-0 text-right text-ink-500 select-none"
        style={{ minWidth: `${Math.max(2, String(lineCount).length * 0.6 + 0.5)}em` }}
      >
        {Array.from({ length: lineCount }, (_line, index) => index + 1).join('\n')}
      </pre>
      <pre className="text-ink-800">
        <code className="language-html">{content}</code>
      </pre>
    </section>
  );
}
