/*
 * Draws the chosen image a second time, at 40% opacity, when its box reaches past the film. The
 * copy takes the same box, angle, clip path and object fit as the layer, so that it lines up with
 * the picture inside the film.
 */
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Box, Size } from '@vantora/studio-contracts/units.ts';
import type { CSSProperties } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import { useFileAddress } from '../studio/frameToken.ts';
import { BESIDE_FILM } from './beside.ts';
import { boxAround } from './turnedBox.ts';
import { useShownFile } from './useShownFile.ts';
import { useStyles } from './useStyles.ts';

interface OffStagePartProps {
  selection: DomEditSelection;
  /** Pixels of the film. */
  box: Box;
  angle: number;
  clipPath: string | undefined;
  film: Size;
  onScreen: (box: Box) => CSSProperties;
}

/** What a chosen picture has beside the film, faintly: the hand sees how much there is to bring in. */
export function OffStagePart({ angle, box, clipPath, film, onScreen, selection }: OffStagePartProps) {
  const { id } = useFilm();
  const shown = useShownFile(selection);
  const addressOf = useFileAddress(id);
  const { 'object-fit': objectFit, 'object-position': objectPosition } = useStyles(
    selection,
    'object-fit object-position',
  );
  // The test uses the box around the turned picture, as a corner can stick out where the unturned
  // box does not. In a film 1920 wide, an x of 1800 with a width of 200 ends at 2000, so the copy
  // is drawn.
  const { height, width, x, y } = boxAround(box, angle);
  const isWithin = x >= 0 && y >= 0 && x + width <= film.width && y + height <= film.height;
  // Videos get no copy, nor does a layer whose file is not known.
  if (isWithin || shown?.kind !== 'image') return null;
  return (
    <div aria-hidden className={`pointer-events-none absolute inset-0 opacity-40 ${BESIDE_FILM}`}>
      <img
        data-off-stage-part
        alt=""
        draggable={false}
        src={addressOf(shown.path)}
        className="absolute max-w-none"
        style={{ ...onScreen(box), rotate: `${angle}deg`, clipPath, objectFit, objectPosition } as CSSProperties}
      />
    </div>
  );
}
