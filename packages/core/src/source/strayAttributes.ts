import { scanHtmlTags } from '@vantora/parsers/html/scanTags.ts';

const stray = /"(?:\s*="")+/g;

/** Some tools leave runs of empty, nameless attributes behind a value: `class="a"=""=""`. */
export function withoutStrayAttributes(html: string): string {
  if (!html.match(stray)) return html;
  return scanHtmlTags(html).reduceRight(
    (text, { start, end }) => text.slice(0, start) + text.slice(start, end).replace(stray, '"') + text.slice(end),
    html,
  );
}
