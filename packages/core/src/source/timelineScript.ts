/** The script of a page that builds its timeline, and its place in the text. */
import { parseHtmlFragment } from '@vantora/parsers/html/document.ts';
import { lastClosingTag, scanHtmlTags, type HtmlTag } from '@vantora/parsers/html/scanTags.ts';
import { gsapScriptUsesMotionPath } from '../gsap/parseScript.ts';
import { textLiteral } from '../gsap/writtenForms.ts';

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

/** Written into pages that had no timeline; a preview takes it from the app's own copy. */
export const TIMELINE_LIBRARY = 'https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js';

/** The page with a timeline to put tweens on: unchanged where it has one. */
export function ensureTimelineScript(html: string): string {
  if (findTimelineScript(html)) return html;
  const tags = scanHtmlTags(html);
  const idOf = ({ attributes }: HtmlTag) => attributes.find(({ name }) => name === 'data-composition-id');
  const root = tags.map(idOf).find(Boolean);
  const id = textLiteral(decodeText(root?.value ?? 'main'));
  const script = [
    `<script src="${TIMELINE_LIBRARY}"></script>`,
    '<script>',
    'window.__timelines = window.__timelines || {};',
    'const tl = gsap.timeline({ paused: true });',
    `window.__timelines[${id}] = tl;`,
    '</script>',
  ].join('\n');
  // A scene that is written as a template is whole in itself; any other page ends with its body.
  const rootStart = tags.find((tag) => tag.name !== 'html' && idOf(tag))?.start ?? Infinity;
  const template = lastClosingTag(html, 'template');
  const opens = tags.some(({ name, start }) => name === 'template' && start <= rootStart);
  const at =
    opens && (template > rootStart || (rootStart === Infinity && template !== -1))
      ? template
      : lastClosingTag(html, 'body');
  return at === -1 ? `${html}\n${script}` : `${html.slice(0, at)}${script}\n${html.slice(at)}`;
}

/** A page whose script moves things along paths needs the library's plugin for it, behind the library itself. */
export function ensurePathPlugin(html: string): string {
  const script = findTimelineScript(html);
  if (!script || !gsapScriptUsesMotionPath(script.text) || /MotionPathPlugin[^"'>]*\.js/.test(html)) return html;
  for (const { name, attributes, rawTextEnd, end } of scanHtmlTags(html)) {
    const address = name === 'script' ? attributes.find((attribute) => attribute.name === 'src')?.value : undefined;
    const file = address && /\/gsap(?:\.min)?\.js/.exec(address);
    if (!file) continue;
    const at = html.indexOf('>', rawTextEnd ?? end) + 1;
    const plugin = address.replace(/\/gsap((?:\.min)?\.js)/, '/MotionPathPlugin$1');
    return `${html.slice(0, at)}\n<script src="${plugin}"></script>${html.slice(at)}`;
  }
  return html;
}

function decodeText(markup: string): string {
  return parseHtmlFragment(`<i title="${markup.replaceAll('"', '&quot;')}"></i>`)[0]?.getAttribute('title') ?? markup;
}

/** Applies a change to the timeline script of a page; the page itself where it has none. */
export function editTimelineScript(html: string, edit: (script: string) => string): string {
  const script = findTimelineScript(html);
  return script ? html.slice(0, script.start) + edit(script.text) + html.slice(script.end) : html;
}
