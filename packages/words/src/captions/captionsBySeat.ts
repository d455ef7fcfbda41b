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

export interface SeatCaptions {
  texts: FilmTexts;
  said: SaidRecording;
  /** Without any, the recording has no captions. */
  looks: readonly (Pick<SeatLook, 'seats'> & { style: CaptionStyle })[];
}

/** The looks with the pages that draw them. */
export const withPages = (
  looks: readonly SeatLook[],
  styleOf: (id: string, colors: CaptionData['colors']) => Promise<CaptionStyle>,
): Promise<SeatCaptions['looks']> =>
  Promise.all(
    looks.map(async ({ colors, seats, style }) => ({ style: await styleOf(style, colors), ...(seats && { seats }) })),
  );

/** The captions of a recording, for each group of people in their own look. Two hours of talk take a second. */
export function captionBySeat({ texts, said, looks }: SeatCaptions): Dressed {
  const cleared = removeCaptions(
    texts,
    said.src,
    looks.flatMap(({ seats }) => (seats ? [seats] : [])),
  );
  let { html } = cleared;
  const files: Dressed['files'] = Object.fromEntries(cleared.removed.map((path) => [path, null]));
  for (const { seats, style } of looks) {
    const known = Object.entries({ ...texts.files, ...files }).filter(([, text]) => text !== null);
    const now = { html, files: Object.fromEntries(known) as FilmTexts['files'] };
    const laid = layCaptions(now, { ...said, ...(seats && { seats }) }, style);
    if (!laid) continue;
    ({ html } = laid);
    Object.assign(files, laid.files, Object.fromEntries(laid.removed.map((path) => [path, null])));
  }
  return { html, files };
}
