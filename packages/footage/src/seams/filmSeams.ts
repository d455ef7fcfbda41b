/** Blends in a film's page: which cuts could have one, and the short clips that show them. */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { BLEND, BLEND_CUT, BLEND_RATE } from '@vantora/core/facts/blends.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { styleLike } from '@vantora/core/source/shareStyles.ts';
import { readClipTiming } from '@vantora/core/timing/clipTiming.ts';
import { mediaClipsOf, type PlayingClip } from '@vantora/core/words/playingClips.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { JoinsMade } from './makeJoins.ts';
import type { Seam } from './planSeams.ts';

/** A blend has the colours of the piece that it continues. */
const looks = [ATTRIBUTE.colorGroup, ATTRIBUTE.colorGrading];

const placeOf = ({ sourceCodeLocation }: HtmlElement) => sourceCodeLocation?.startOffset ?? 0;
const tidy = (time: Seconds) => Math.round(time * 10_000) / 10_000;

/** Videos that a blend may lie over, in the film's order. */
export function plainVideos(html: string): PlayingClip[] {
  const page = parseComposition(html);
  const scripts = page
    .querySelectorAll('script')
    .map(({ textContent }) => textContent)
    .join('\n');
  const isPlain = ({ element, rate }: PlayingClip) =>
    element.localName === 'video' &&
    rate === 1 &&
    !element.hasAttribute(BLEND) &&
    !element.hasAttribute(ATTRIBUTE.hidden) &&
    // What a script moves would stand still for as long as a blend lies over it.
    !(element.id && scripts.includes(`#${element.id}`));
  return mediaClipsOf(page)
    .filter(isPlain)
    .toSorted((a, b) => a.start - b.start);
}

/** Pieces of one recording that play end to end, each list in the film's order. A piece may go on where the last one ended. */
export function talksOf(html: string): PlayingClip[][] {
  const talks: PlayingClip[][] = [];
  for (const clip of plainVideos(html)) {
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

const nearly = (one: Seconds, other: Seconds, by = 0.02) => Math.abs(one - other) < by;
const secondsOf = (frame: number, { den, num }: FrameRate): Seconds => (frame * den) / num;

/** Where the film still has the cut that a blend was made for. `moved`: how much later it is than it was. */
function cutOf({ a, b, cut, fps, frames, start }: Seam, pieces: readonly PlayingClip[]) {
  const half = secondsOf(frames, fps) / 2;
  const found = pieces.flatMap((out) => {
    if (out.src !== a.rel || !nearly(out.playsTo, secondsOf(cut[0].frame + 1, a.fps), 0.06)) return [];
    const at = out.start + out.duration;
    const into = pieces.find(
      (piece) =>
        piece.src === b.rel && nearly(piece.start, at) && nearly(piece.from, secondsOf(cut[1].frame, b.fps), 0.06),
    );
    // Somebody may have cut away what the blend lies over.
    if (!into || Math.min(out.duration, into.duration) < half - 0.02) return [];
    // Whole frames, as everything about a blend.
    return [{ out, into, moved: secondsOf(Math.round(((at - start - half) * fps.num) / fps.den), fps) }];
  });
  return found.toSorted((one, other) => Math.abs(one.moved) - Math.abs(other.moved))[0];
}

/**
 * The film with these blends over its cuts, and those that have found theirs. They stand behind all of the pieces, and so
 * are seen above them, and below what lies over the talk.
 */
export function placeJoins(
  html: string,
  made: JoinsMade['made'],
  pieces: readonly PlayingClip[],
): { html: string; placed: JoinsMade['made'] } {
  const source = openSource(html);
  const tracks = source.page
    .querySelectorAll(`[${ATTRIBUTE.trackIndex}]`)
    .map((element) => readClipTiming(element).trackIndex);
  const track = Math.max(0, ...tracks) + 1;
  const find = ({ element }: PlayingClip) =>
    source.find({ id: element.id, vnaId: element.getAttribute(ATTRIBUTE.editId) ?? '' });
  const last = pieces.flatMap((piece) => find(piece) ?? []).toSorted((a, b) => placeOf(b) - placeOf(a))[0];
  const placed: JoinsMade['made'] = [];
  const tags: string[] = [];
  const styled: [id: string, like: string][] = [];
  for (const join of made) {
    const { file, seam } = join;
    const cut = cutOf(seam, pieces);
    const clip = cut && find(cut.out);
    if (!cut || !clip) continue;
    const id = `blend-${seam.key.slice(0, 10)}`;
    const own = Object.fromEntries(
      // The frames of a cropped one are that part of the picture already.
      ['class', ...(seam.crop ? [] : ['style']), ...looks].flatMap((name) => {
        const value = clip.getAttribute(name);
        return value ? [[name, value]] : [];
      }),
    );
    const attributes: Record<string, string> = {
      id,
      src: file,
      ...own,
      [ATTRIBUTE.start]: String(tidy(seam.start + cut.moved)),
      [ATTRIBUTE.duration]: String(tidy(secondsOf(seam.frames, seam.fps))),
      [ATTRIBUTE.trackIndex]: String(track),
      [ATTRIBUTE.trackKind]: 'video',
      [ATTRIBUTE.label]: 'Blend',
      [BLEND]: seam.key,
      [BLEND_CUT]: `${tidy(cut.out.playsTo)} ${tidy(cut.into.from)}`,
      [BLEND_RATE]: `${seam.fps.num}/${seam.fps.den}`,
    };
    const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeAttribute(value, '"')}"`);
    tags.push(`<video${written.join('')} muted playsinline></video>`);
    placed.push(join);
    if (clip.id) styled.push([clip.id, id]);
  }
  if (!last || !placed.length) return { html, placed: [] };
  for (const tag of tags) source.insertAfter(last, tag);
  return { html: styled.reduce((text, [like, id]) => styleLike(text, like, id), source.text()), placed };
}
