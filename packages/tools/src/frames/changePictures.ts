/*
 * Shoots pictures of single changes into the request's folder and answers log entries that point
 * at them. takeChanges goes through the earlier film for all plans, then through the later one,
 * and crops only after that, because the crop is drawn around the boxes of both. takeStrip works
 * from the rect of a finished still entry, so its row of frames shows the same area as that still.
 */
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import type { Bounds, Box, Folder, ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { clearlyIn } from '../preview/clearlyIn.ts';
import type { FilmPage } from '@vantora/studio-server/captures/filmPages.ts';
import { cropAround } from '../preview/crop.ts';
import { type ChangePlan, stripFps, unionOf } from './framePlans.ts';

export interface Film {
  page: Pick<FilmPage, 'boxesAt' | 'pictureAt' | 'seconds'>;
  size: Size;
}

/** Opens the film of one time for the work, where there is one. */
type Look = (work: (film: Film) => Promise<void>) => Promise<void>;

interface ChangeParts {
  project: Folder;
  folder: ProjectPath;
  was: Look;
  after: Look;
  signal: AbortSignal;
}

/** Whole frames: which part of them is kept is known only when both films were seen. */
interface Seen {
  size: Size;
  /**
   * In the order of the plan's selectors; takeChanges pairs the boxes of both films by their
   * place.
   */
  boxes: (Bounds | null)[];
  still: Uint8Array;
}

const widest = { still: 960, strip: 480 };

async function see(plans: readonly ChangePlan[], look: Look, signal: AbortSignal): Promise<Map<ChangePlan, Seen>> {
  const seen = new Map<ChangePlan, Seen>();
  await look(async ({ page, size }) => {
    for (const plan of plans) {
      // This check stands outside the try, so an abort ends the whole pass, while a plan that
      // fails is noted and merely missing from the map.
      signal.throwIfAborted();
      try {
        const at = clearlyIn(plan.at, page.seconds);
        seen.set(plan, { size, boxes: await page.boxesAt(at, plan.selectors), still: await page.pictureAt(at) });
      } catch (failure) {
        if (!signal.aborted) noteError(failure, 'changePictures');
      }
    }
  });
  return seen;
}

/** The same part of the film before and after each change, as entries for the run's log. One page is open at a time. */
export async function takeChanges(plans: readonly ChangePlan[], { project, folder, signal, ...films }: ChangeParts) {
  const before = await see(plans, films.was, signal);
  const entries: LogEntry[] = [];
  // Only plans that were seen before are looked at again, so before.get(plan) has a value here. A
  // plan that fails in either film gets no entry.
  for (const [plan, after] of await see([...before.keys()], films.after, signal)) {
    const [was, dir] = [before.get(plan)!, `${folder}/change-${plan.number}`];
    const box = unionOf([...was.boxes, ...after.boxes]);
    // The crop is measured on the earlier film's size; with no box in either film, that film's
    // whole frame is kept.
    const rect = box ? cropAround(box, was.size) : { left: 0, top: 0, ...was.size };
    for (const [name, { size, still }] of Object.entries({ was, after }))
      await writeInside(project, `${dir}/${name}.jpg`, await framed(still, size, rect, widest.still));
    // Boxes become fractions of the crop: with rect.left 100 and rect.width 400, a box at left 200
    // and 100 wide gets x 0.25 and width 0.25.
    const share = (one: Bounds | null | undefined) =>
      one
        ? {
            x: (one.left - rect.left) / rect.width,
            y: (one.top - rect.top) / rect.height,
            width: one.width / rect.width,
            height: one.height / rect.height,
          }
        : undefined;
    const { key, selectors } = plan;
    const boxes = selectors.map((_, place) => ({ was: share(was.boxes[place]), after: share(after.boxes[place]) }));
    const { left: x, top: y, width, height } = rect;
    const pictures = { was: `${dir}/was.jpg`, after: `${dir}/after.jpg` };
    entries.push({ kind: 'still', key, ...pictures, boxes, rect: { x, y, width, height } });
  }
  return entries;
}

/** A second or so of the film after a change, in the part that its still shows. */
export async function takeStrip(
  { key, number, strip }: ChangePlan,
  { x: left, y: top, ...extent }: Box,
  { page, size }: Film,
  { folder, project, signal }: Omit<ChangeParts, 'after' | 'was'>,
): Promise<LogEntry> {
  const dir = `${folder}/change-${number}`;
  for (let frame = 0; frame < strip.frames; frame++) {
    signal.throwIfAborted();
    // Frame 4 of a strip that starts at 2 s is asked for at 2 + 4 / 8 = 2.5 s.
    const whole = await page.pictureAt(clearlyIn(strip.start + frame / stripFps, page.seconds));
    const part = await framed(whole, size, { left, top, ...extent }, widest.strip);
    await writeInside(project, `${dir}/after-${frame}.jpg`, part);
  }
  return { kind: 'strip', key, dir, ...strip, fps: stripFps };
}

/**
 * A part that reaches past the right or bottom edge cannot be cut out, so the whole frame is kept
 * then. The width is an upper limit: a smaller part is not enlarged.
 */
async function framed(picture: Uint8Array, size: Size, part: Bounds, width: number): Promise<Buffer> {
  // The run may have given the film another size.
  const fits = part.left + part.width <= size.width && part.top + part.height <= size.height;
  const whole = await openPicture(picture);
  const shown = fits ? whole.extract(part) : whole;
  return shown.resize({ width, withoutEnlargement: true }).jpeg().toBuffer();
}
