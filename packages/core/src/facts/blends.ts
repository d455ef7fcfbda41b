import { openSource } from '../source/openSource.ts';
import { readClipTiming } from '../timing/clipTiming.ts';
import { mediaClipsOf } from '../words/playingClips.ts';

/** On a short clip that was made to hide a cut: the cut's name, and the frame rate at which it fits. */
export const BLEND = 'data-join';
export const BLEND_RATE = 'data-join-fps';

/** Where the recording leaves off, and where it goes on: seconds of it. */
export const BLEND_CUT = 'data-join-cut';

const copyMark = '.hard-cuts';

/** Null for a page without blends, or one that does not say what they were made for. */
export function blendsOf(html: string): { fps: number; withoutBlends: string } | null {
  if (!html.includes(BLEND_RATE)) return null;
  const source = openSource(html);
  const blends = source.page.querySelectorAll(`[${BLEND}]`).filter(({ sourceCodeLocation }) => sourceCodeLocation);
  const [num, den = '1'] = (source.page.querySelector(`[${BLEND_RATE}]`)?.getAttribute(BLEND_RATE) ?? '').split('/');
  const fps = Number(num) / Number(den);
  if (!blends.length || !(fps > 0 && Number.isFinite(fps))) return null;
  for (const blend of blends) source.remove(blend);
  return { fps, withoutBlends: source.text() };
}

/** A film without the blends whose cut is gone, or has moved: they would show frames of another moment. */
export function withoutStaleBlends(html: string): string {
  if (!html.includes(BLEND_CUT)) return html;
  const source = openSource(html);
  const isNear = (one: number, other: number) => Math.abs(one - other) < 0.02;
  const clips = mediaClipsOf(source.page).filter(({ element }) => !element.hasAttribute(BLEND));
  for (const blend of source.page.querySelectorAll(`[${BLEND_CUT}]`)) {
    const [out = NaN, into = NaN] = blend.getAttribute(BLEND_CUT)!.split(' ').map(Number);
    const { duration, start } = readClipTiming(blend);
    const middle = (start ?? 0) + (duration ?? 0) / 2;
    const leavesOff = clips.some((clip) => isNear(clip.start + clip.duration, middle) && isNear(clip.playsTo, out));
    const goesOn = clips.some((clip) => isNear(clip.start, middle) && isNear(clip.from, into));
    if (!(leavesOff && goesOn)) source.remove(blend);
  }
  return source.text();
}

/** Beside the page, so that its addresses lead to the same files. */
export const hardCutsPath = (page: string) => page.replace(/(\.html?)?$/i, `${copyMark}$1`);

export const isHardCutsPath = (path: string) => /\.hard-cuts\.html?$/i.test(path);
