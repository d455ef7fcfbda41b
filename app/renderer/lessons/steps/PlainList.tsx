/**
 * Renders lines as a bulleted list, under a heading if there is a title. The lines serve as keys,
 * so they must differ; the `data-` marks go onto the section.
 */
interface PlainListProps {
  title?: string;
  lines: readonly string[];
  'data-recap'?: true;
  'data-watch-recap'?: true;
}

/** Short lines under a heading. */
export function PlainList({ lines, title, ...marks }: PlainListProps) {
  return (
    <section {...marks} aria-label={title}>
      {title && <h4 className="font-strong text-ink">{title}</h4>}
      <ul className="list-disc pl-4 marker:text-ink-3">
        {lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </section>
  );
}
