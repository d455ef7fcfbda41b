/** Lengths and ends of media, written into the text of a page tag by tag. */
import { setTagAttribute } from '@vantora/parsers/html/patchTag.ts';
import { scanHtmlTags, type HtmlTag } from '@vantora/parsers/html/scanTags.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseNumeric } from '../contract/startExpression.ts';
import { FIRST_ID_ATTR } from '../marks.ts';
import { normalizePlaybackRate, resolveNaturalMediaTimelineDuration } from '../timing/mediaTiming.ts';

/** A medium whose tag does not tell how long it plays. */
interface Unresolved {
  id: string;
  src: string | null;
  mediaStart: number;
  playbackRate: number;
}

/** Ends where start and length are known; all others are listed. A mount learns its length when it is mounted. */
function compileTimingAttrs(html: string): { html: string; unresolved: Unresolved[] } {
  const unresolved: Unresolved[] = [];
  const count = { video: 0, audio: 0 };
  const edited = editTags(html, (tag, text) => {
    if (tag.name !== 'video' && tag.name !== 'audio') return text;
    const id = attribute(tag, 'id') ?? `vna-${tag.name}-${count[tag.name]++}`;
    const named = attribute(tag, 'id') === null ? set(set(text, 'id', id), FIRST_ID_ATTR, '') : text;
    if (attribute(tag, ATTRIBUTE.derivedEnd) !== null) return named;
    const duration = parseNumeric(attribute(tag, ATTRIBUTE.duration));
    const start = startOf(tag);
    if (duration === null) unresolved.push({ id, ...mediaFacts(tag) });
    return duration === null || start === null ? named : set(named, ATTRIBUTE.derivedEnd, String(start + duration));
  });
  return { html: edited, unresolved };
}

function injectDurations(html: string, durations: { id: string; duration: number }[]): string {
  const byId = new Map(durations.map(({ id, duration }) => [id, duration]));
  return editTags(html, (tag, text) => {
    const duration = byId.get(attribute(tag, 'id') ?? '');
    if (duration === undefined) return text;
    const timed = set(text, ATTRIBUTE.duration, String(duration));
    const start = startOf(tag);
    return start === null ? timed : set(timed, ATTRIBUTE.derivedEnd, String(start + duration));
  });
}

/** Asks for the length of each media file that a tag does not tell, one after another. */
export async function resolveMediaDurations(
  html: string,
  probeSeconds: ((src: string) => Promise<number>) | undefined,
): Promise<string> {
  const timed = compileTimingAttrs(html);
  const durations: { id: string; duration: number }[] = [];
  for (const { id, src, mediaStart, playbackRate } of probeSeconds ? timed.unresolved : []) {
    const seconds = src === null ? 0 : await probeSeconds!(src);
    const duration = seconds > 0 ? resolveNaturalMediaTimelineDuration(seconds, mediaStart, playbackRate) : null;
    if (duration !== null) durations.push({ id, duration });
  }
  return durations.length === 0 ? timed.html : injectDurations(timed.html, durations);
}

/** Hands each closed start tag, without its ">", to `edit` and puts the answer in its place. */
function editTags(html: string, edit: (tag: HtmlTag, text: string) => string): string {
  let result = '';
  let done = 0;
  for (const tag of scanHtmlTags(html)) {
    if (!tag.closed) continue;
    result += html.slice(done, tag.start) + edit(tag, html.slice(tag.start, tag.bodyEnd));
    done = tag.bodyEnd;
  }
  return result + html.slice(done);
}

const set = (text: string, name: string, value: string) => setTagAttribute(text, name, { kind: 'value', value });

function attribute(tag: HtmlTag, name: string): string | null {
  return tag.attributes.find((candidate) => candidate.name === name)?.value ?? null;
}

function startOf(tag: HtmlTag): number | null {
  const text = attribute(tag, ATTRIBUTE.start) ?? '';
  const start = text.trim() === '' ? 0 : parseNumeric(text);
  return start === null ? null : Math.max(0, start);
}

function mediaFacts(tag: HtmlTag) {
  const mediaStart = attribute(tag, ATTRIBUTE.playbackStart) ?? attribute(tag, ATTRIBUTE.mediaStart);
  return {
    src: attribute(tag, 'src')?.replaceAll('&amp;', '&') ?? null,
    mediaStart: Math.max(0, parseNumeric(mediaStart) ?? 0),
    playbackRate: normalizePlaybackRate(parseNumeric(attribute(tag, ATTRIBUTE.playbackRate))),
  };
}
