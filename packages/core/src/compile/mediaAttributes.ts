/** Lengths and ends of media, written into the text of a page tag by tag. */
import { setTagAttribute } from '@vantora/parsers/html/patchTag.ts';
import { scanHtmlTags, type HtmlTag } from '@vantora/parsers/html/scanTags.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseNumeric } from '../contract/startExpression.ts';
import { FIRST_ID_ATTR } from '../marks.ts';
import { normalizePlaybackRate, resolveNaturalMediaTimelineDuration } from '../timing/mediaTiming.ts';

/** A medium whose tag does not tell how long it plays. */
interface Unresolved {
  src: string | null;
  mediaStart: number;
  playbackRate: number;
}

const isMedia = (tag: HtmlTag) => tag.name === 'video' || tag.name === 'audio';

/** Ends where start and length are known; all others are listed. A mount learns its length when it is mounted. */
function compileTimingAttrs(html: string): { html: string; unresolved: Unresolved[] } {
  const unresolved: Unresolved[] = [];
  const count = { video: 0, audio: 0 };
  const edited = editTags(html, (tag, text) => {
    if (tag.name !== 'video' && tag.name !== 'audio') return text;
    const isNamed = attribute(tag, 'id') !== null;
    const named = isNamed ? text : set(set(text, 'id', `vna-${tag.name}-${count[tag.name]++}`), FIRST_ID_ATTR, '');
    if (attribute(tag, ATTRIBUTE.derivedEnd) !== null) return named;
    const duration = parseNumeric(attribute(tag, ATTRIBUTE.duration));
    const start = startOf(tag);
    if (duration === null) unresolved.push(mediaFacts(tag));
    return duration === null || start === null ? named : set(named, ATTRIBUTE.derivedEnd, String(start + duration));
  });
  return { html: edited, unresolved };
}

/** In the order of the listed media: a page may give several of them one id. Null: its length stays open. */
function injectDurations(html: string, durations: readonly (number | null)[]): string {
  let listed = 0;
  return editTags(html, (tag, text) => {
    const isListed =
      isMedia(tag) &&
      attribute(tag, ATTRIBUTE.derivedEnd) === null &&
      parseNumeric(attribute(tag, ATTRIBUTE.duration)) === null;
    const duration = isListed ? durations[listed++]! : null;
    if (duration === null) return text;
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
  if (!probeSeconds || timed.unresolved.length === 0) return timed.html;
  const durations: (number | null)[] = [];
  for (const { src, mediaStart, playbackRate } of timed.unresolved) {
    const seconds = src === null ? 0 : await probeSeconds(src);
    durations.push(seconds > 0 ? resolveNaturalMediaTimelineDuration(seconds, mediaStart, playbackRate) : null);
  }
  return injectDurations(timed.html, durations);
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
