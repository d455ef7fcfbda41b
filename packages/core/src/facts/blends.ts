import { openSource } from '../source/openSource.ts';

/** On a short clip that was made to hide a cut: the cut's name, and the frame rate at which it fits. */
const BLEND = 'data-join';
const BLEND_RATE = 'data-join-fps';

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

/** Beside the page, so that its addresses lead to the same files. */
export const hardCutsPath = (page: string) => page.replace(/(\.html?)?$/i, `${copyMark}$1`);

export const isHardCutsPath = (path: string) => /\.hard-cuts\.html?$/i.test(path);
