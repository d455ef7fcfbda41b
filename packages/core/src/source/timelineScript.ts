/** The script of a page that builds its timeline, and its place in the text. */
import { parseHtmlFragment } from '@vantora/parsers/html/document.ts';
import { lastClosingTag, scanHtmlTags, type HtmlTag } from '@vantora/parsers/html/scanTags.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { gsapScriptUsesMotionPath } from '../gsap/parseScript.ts';
import { textLiteral } from '../gsap/writtenForms.ts';
import { scriptAddresses } from '../references/codeAddresses.ts';

export interface InlineScript {
  text: string;
  start: number;
  end: number;
  isModule: boolean;
}

/** The classic ones. */
export const inlineScripts = (html: string): InlineScript[] => writtenScripts(html).filter(({ isModule }) => !isModule);

function writtenScripts(html: string): InlineScript[] {
  return scanHtmlTags(html).flatMap(({ name, attributes, end, rawTextEnd }) => {
    const type =
      attributes
        .find((attribute) => attribute.name === 'type')
        ?.value.trim()
        .toLowerCase() ?? '';
    const isModule = type === 'module';
    const runs = isModule || type === '' || type.endsWith('javascript');
    if (name !== 'script' || !runs || attributes.some((attribute) => attribute.name === 'src')) return [];
    return [{ text: html.slice(end, rawTextEnd), start: end, end: rawTextEnd ?? end, isModule }];
  });
}

/** Every one that makes a timeline: a page may hold several compositions. */
export const timelineScripts = (html: string): InlineScript[] =>
  writtenScripts(html).filter(({ text }) => text.includes('gsap.timeline'));

/** The one that makes a timeline; where several do, the one that also registers it. */
export function findTimelineScript(html: string): InlineScript | null {
  const makers = timelineScripts(html);
  return makers.find(({ text }) => text.includes('__timelines')) ?? makers[0] ?? null;
}

/** Written into pages that had no timeline; a preview takes it from the app's own copy. */
export const TIMELINE_LIBRARY = 'https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js';

/** Libraries make no film's timeline. They are told by the host that they come from, their folder, or their name. */
const LIBRARIES = [
  /^(?:https?:)?\/\/(?:cdn\.jsdelivr\.net\/npm|unpkg\.com|cdnjs\.cloudflare\.com|esm\.sh|cdn\.tailwindcss\.com)(?:\/|$)/i,
  /(?:^|\/)(?:vendor|node_modules)\//i,
  /(?:(?:^|\/)gsap|Plugin|SplitText|CustomEase)(?:\.min)?\.js(?:$|[?#])/i,
  /(?:^|\/)(?:three|d3|pixi|lottie|chart|p5|anime|matter)\b[^/]*\.min\.js(?:$|[?#])/i,
];

/** Any other script that the page links or imports. What stands in it is not known here. */
function linkedScript(html: string, tags: readonly HtmlTag[]): string | undefined {
  const linked = tags.flatMap(({ name, attributes }) =>
    name === 'script' ? attributes.filter((attribute) => attribute.name === 'src').map(({ value }) => value) : [],
  );
  const imported = writtenScripts(html).flatMap(({ text }) =>
    /\bimport\b|\bfrom\b/.test(text) ? scriptAddresses(text).flatMap((one) => (one.isLoose ? [] : one.address)) : [],
  );
  return [...linked, ...imported].find(
    (address) => address !== '' && !LIBRARIES.some((library) => library.test(address)),
  );
}

/** The page with a timeline to put tweens on: unchanged where it has one. Refused where a new one might displace another. */
export function ensureTimelineScript(html: string): string {
  if (findTimelineScript(html)) return html;
  const tags = scanHtmlTags(html);
  const idOf = ({ attributes }: HtmlTag) => attributes.find(({ name }) => name === ATTRIBUTE.compositionId);
  const saysNone = tags.find(idOf)?.attributes.some(({ name }) => name === ATTRIBUTE.noTimeline);
  const linked = saysNone ? undefined : linkedScript(html, tags);
  if (linked)
    throw new Refusal(
      `This page’s animations may be in “${linked}”, which cannot be changed here. Ask the agent to add it.`,
    );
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
