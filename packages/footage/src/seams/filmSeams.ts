/** Blends in a film's page: which cuts could have one, and the short clips that show them. */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { styleLike } from '@vantora/core/source/shareStyles.ts';
import { readClipTiming } from '@vantora/core/timing/clipTiming.ts';
import { mediaClipsOf, type PlayingClip } from '@vantora/core/words/playingClips.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { JoinsMade } from './makeJoins.ts';

/** As `blends.ts` of the compositions reads them. */
const JOIN = 'data-join';
const JOIN_RATE = 'data-join-fps';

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

/** The film with these blends over its cuts. `clipAt`: the clip that a blend begins on. */
export function placeJoins(
  html: string,
  made: JoinsMade['made'],
  clipAt: (src: ProjectPath, at: Seconds) => PlayingClip | undefined,
) {
  let text = html;
  const tracks = parseComposition(html)
    .querySelectorAll(`[${ATTRIBUTE.trackIndex}]`)
    .map((element) => readClipTiming(element).trackIndex);
  const track = Math.max(0, ...tracks) + 1;
  for (const { file, seam } of made) {
    const under = clipAt(seam.a.rel, seam.start)?.element;
    const id = `blend-${seam.key.slice(0, 10)}`;
    const source = openSource(text);
    const clip = under && source.find({ id: under.id, vnaId: under.getAttribute(ATTRIBUTE.editId) ?? '' });
    if (!clip) continue;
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
      [JOIN_RATE]: `${seam.fps.num}/${seam.fps.den}`,
    };
    const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeAttribute(value, '"')}"`);
    source.insertAfter(clip, `\n      <video${written.join('')} muted playsinline></video>`);
    text = clip.id ? styleLike(source.text(), clip.id, id) : source.text();
  }
  return text;
}
