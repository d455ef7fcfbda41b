/** The script of a page that builds its timeline, and its place in the text. */
import { scanHtmlTags } from '@vantora/parsers/html/scanTags.ts';

export interface InlineScript {
  text: string;
  start: number;
  end: number;
}

export function inlineScripts(html: string): InlineScript[] {
  return scanHtmlTags(html).flatMap(({ name, attributes, end, rawTextEnd }) => {
    const type =
      attributes
        .find((attribute) => attribute.name === 'type')
        ?.value.trim()
        .toLowerCase() ?? '';
    const isClassic = type === '' || type.endsWith('javascript');
    if (name !== 'script' || !isClassic || attributes.some((attribute) => attribute.name === 'src')) return [];
    return [{ text: html.slice(end, rawTextEnd), start: end, end: rawTextEnd ?? end }];
  });
}

/** The one that makes a timeline; where several do, the one that also registers it. */
export function findTimelineScript(html: string): InlineScript | null {
  const makers = inlineScripts(html).filter(({ text }) => text.includes('gsap.timeline'));
  return makers.find(({ text }) => text.includes('__timelines')) ?? makers[0] ?? null;
}

/** Applies a change to the timeline script of a page; the page itself where it has none. */
export function editTimelineScript(html: string, edit: (script: string) => string): string {
  const script = findTimelineScript(html);
  return script ? html.slice(0, script.start) + edit(script.text) + html.slice(script.end) : html;
}
