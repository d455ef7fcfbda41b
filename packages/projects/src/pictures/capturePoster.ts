import { HOVER_FRAMES, type PosterOutcome } from './posterRecord.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { isPlainPicture } from '@vantora/studio-server/captures/plainPictures.ts';
import { utimes } from 'node:fs/promises';
import type { FilmPages } from '@vantora/studio-server/captures/filmPages.ts';

/** Twice the size at which Home shows them. */
const posterWidth = 640;
const quality = 82;
/** Films often begin and end with an empty picture: the first of these moments that shows something is taken. */
const posterMoments = [0.15, 0.3, 0.5, 0.75, 0.95, 0];
const longestMs = 45_000;

export interface PosterCapture {
  /** The project's page as it is rendered, without anything of the editor. */
  address: string;
  size: Size;
  filmPages: Pick<FilmPages, 'open'>;
  posterFile: string;
  hoverFile: (number: number) => string;
  /** The poster is there; the hover frames follow. */
  onPoster: (outcome: PosterOutcome) => Promise<void>;
  /** Settles when nobody waits for a film that is being opened: drawing another one beside it would slow it down. */
  whenSeen: () => Promise<void>;
  signal: AbortSignal;
}

/** Takes a project's still and the pictures that run when the pointer is over it. */
export async function capturePoster(capture: PosterCapture): Promise<PosterOutcome> {
  const { address, size, filmPages, posterFile, hoverFile, onPoster, whenSeen, signal } = capture;
  const scale = Math.min(1, posterWidth / size.width);
  const began = new Date();
  const page = await filmPages.open({ address, size, scale, queue: 'background', purpose: 'poster', signal });
  const { seconds } = page;
  let isLate = false;
  const end = () => {
    isLate = true;
    void page.close();
  };
  let limit = setTimeout(end, longestMs);
  const pictureAt = async (part: number) => {
    clearTimeout(limit);
    await whenSeen();
    limit = setTimeout(end, longestMs);
    return page.pictureAt(seconds * part, { quality });
  };
  try {
    if (!(seconds > 0)) return { at: 'empty' };
    for (const part of posterMoments) {
      const picture = await pictureAt(part);
      if (await isPlainPicture(picture)) continue;
      await writeWhole(posterFile, picture);
      // It shows the film as it was loaded: a change since then has to count as newer.
      await utimes(posterFile, began, began);
      await onPoster({ at: 'made', seconds, hoverFrames: 0 });
      // Without them the poster stands still when the pointer is over it; it is no failure.
      const isMoving = await takeHoverFrames(pictureAt, hoverFile).catch(() => false);
      signal.throwIfAborted();
      return { at: 'made', seconds, hoverFrames: isMoving ? HOVER_FRAMES : 0 };
    }
    return { at: 'empty', seconds };
  } catch (cause) {
    throw isLate ? new Error('poster capture did not finish in time', { cause }) : cause;
  } finally {
    clearTimeout(limit);
    await page.close();
  }
}

async function takeHoverFrames(
  pictureAt: (part: number) => Promise<Uint8Array>,
  fileOf: PosterCapture['hoverFile'],
): Promise<true> {
  for (let number = 1; number <= HOVER_FRAMES; number++) {
    await writeWhole(fileOf(number), await pictureAt((number - 0.5) / HOVER_FRAMES));
  }
  return true;
}
