import { layCaptions, removeCaptions, type SaidRecording } from '@vantora/core/captions/layCaptions.ts';
import type { FilmTexts } from '@vantora/core/words/openFilm.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { CaptionData } from '@vantora/studio-contracts/words/captionData.ts';
import type { CaptionStyle } from './captionStyles.ts';

/** How the words of some people look. `seats`: none for everybody. */
export interface SeatLook {
  seats?: readonly number[];
  style: string;
  colors?: CaptionData['colors'];
}

interface Dressed {
  html: string;
  /** Null: nothing shows the file any more. */
  files: Record<ProjectPath, string | null>;
}

/** The captions of a recording, for each group of people in their own look. Without looks it has none. */
export async function captionBySeat(
  texts: FilmTexts,
  said: SaidRecording,
  looks: readonly SeatLook[],
  styleOf: (id: string, colors: CaptionData['colors']) => Promise<CaptionStyle>,
): Promise<Dressed> {
  const cleared = removeCaptions(
    texts,
    said.src,
    looks.flatMap(({ seats }) => (seats ? [seats] : [])),
  );
  let { html } = cleared;
  const files: Dressed['files'] = Object.fromEntries(cleared.removed.map((path) => [path, null]));
  for (const { seats, style, colors } of looks) {
    const known = Object.entries({ ...texts.files, ...files }).filter(([, text]) => text !== null);
    const now = { html, files: Object.fromEntries(known) as FilmTexts['files'] };
    const laid = layCaptions(now, { ...said, ...(seats && { seats }) }, await styleOf(style, colors));
    if (!laid) continue;
    ({ html } = laid);
    Object.assign(files, laid.files, Object.fromEntries(laid.removed.map((path) => [path, null])));
  }
  return { html, files };
}
