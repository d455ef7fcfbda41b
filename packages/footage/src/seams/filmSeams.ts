/** Blends in a film's page: which cuts could have one, and the short clips that show them. */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { BLEND_CUT } from '@vantora/core/facts/blends.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { styleLike } from '@vantora/core/source/shareStyles.ts';
import { readClipTiming } from '@vantora/core/timing/clipTiming.ts';
import { mediaClipsOf, type PlayingClip } from '@vantora/core/words/playingClips.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { JoinsMade } from './makeJoins.ts';

/** As `blends.ts` of the compositions reads them. */
const JOIN = 'data-join';
const JOIN_RATE = 'data-join-fps';

const placeOf = ({ sourceCodeLocation }: HtmlElement) => sourceCodeLocation?.startOffset ?? 0;
const tidy = (time: Seconds) => Math.round(time * 10_000) / 10_000;

/** Pieces of one recording that play end to end, each list in the film's order. A piece may go on where the last one ended. */
export function talksOf(html: string): PlayingClip[][] {
  const page = parseComposition(html);
  const scripts = page
    .querySelectorAll('script')
    .map(({ textContent }) => textContent)
    .join('\n');
  const videos = mediaClipsOf(page).filter(
    ({ element, rate }) =>
      element.localName === 'video' &&
      rate === 1 &&
      !element.hasAttribute(JOIN) &&
      !element.hasAttribute(ATTRIBUTE.hidden) &&
      // What a script moves would stand still for as long as a blend lies over it.
      !(element.id && scripts.includes(`#${element.id}`)),
  );
  const talks: PlayingClip[][] = [];
  for (const clip of videos.toSorted((a, b) => a.start - b.start)) {
    const talk = talks.find((others) => {
      const last = others.at(-1)!;
      return last.src === clip.src && Math.abs(last.start + last.duration - clip.start) < 0.002;
    });
    if (talk) talk.push(clip);
    else talks.push([clip]);
  }
  return talks.filter(({ length }) => length > 1);
}

export const trackOf = ({ element }: Pick<PlayingClip, 'element'>) => readClipTiming(element).trackIndex;

/** The film with these blends over the cuts of a talk. They stand behind all of its pieces, and so are seen above them. */
export function placeJoins(html: string, made: JoinsMade['made'], talk: readonly PlayingClip[]): string {
  let text = html;
  const tracks = parseComposition(html)
    .querySelectorAll(`[${ATTRIBUTE.trackIndex}]`)
    .map((element) => readClipTiming(element).trackIndex);
  const track = Math.max(0, ...tracks) + 1;
  for (const { file, seam } of made) {
    const middle = seam.start + (seam.frames * seam.fps.den) / seam.fps.num / 2;
    const next = talk.findIndex(({ start }) => Math.abs(start - middle) < 0.02);
    const [out, into] = [talk[next - 1], talk[next]];
    if (!out || !into) continue;
    const id = `blend-${seam.key.slice(0, 10)}`;
    const source = openSource(text);
    const find = ({ element }: PlayingClip) =>
      source.find({ id: element.id, vnaId: element.getAttribute(ATTRIBUTE.editId) ?? '' });
    const clip = find(out);
    const last = talk.flatMap((piece) => find(piece) ?? []).toSorted((a, b) => placeOf(b) - placeOf(a))[0];
    if (!clip || !last) continue;
    const attributes: Record<string, string> = {
      id,
      src: file,
      ...Object.fromEntries(
        ['class', 'style'].flatMap((name) => {
          const value = clip.getAttribute(name);
          return value ? [[name, value]] : [];
        }),
      ),
      [ATTRIBUTE.start]: String(tidy(seam.start)),
      [ATTRIBUTE.duration]: String(tidy((seam.frames * seam.fps.den) / seam.fps.num)),
      [ATTRIBUTE.trackIndex]: String(track),
      [ATTRIBUTE.trackKind]: 'video',
      [ATTRIBUTE.label]: 'Blend',
      [JOIN]: seam.key,
      [BLEND_CUT]: `${tidy(out.playsTo)} ${tidy(into.from)}`,
      [JOIN_RATE]: `${seam.fps.num}/${seam.fps.den}`,
    };
    const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeAttribute(value, '"')}"`);
    source.insertAfter(last, `\n      <video${written.join('')} muted playsinline></video>`);
    text = clip.id ? styleLike(source.text(), clip.id, id) : source.text();
  }
  return text;
}
