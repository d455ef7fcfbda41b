/*
 * Takes pictures of the same moments in the film before and after a change, and turns them into
 * log entries. It goes through all plans in the earlier film, then through those that succeeded in
 * the later one, holding whole frames in memory. Only then is the crop known, since it must cover
 * the boxes of both; the pictures are cut, scaled and written into the project, and the entries
 * name those files.
 */
import type { Bounds } from '@vantora/shell/types.ts';
import type { LogEntry } from '@vantora/studio-contracts/jobs/logEntry.ts';
import type { Folder, ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import sharp from 'sharp';
import type { FilmPage } from '../../studio/captures/filmPages.ts';
import { cropAround } from '../preview/crop.ts';
import { clearlyIn } from '../preview/clearlyIn.ts';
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
  boxes: (Bounds | null)[];
  still: Uint8Array;
  strip: Uint8Array[];
}

/**
 * Upper limits in pixels, as nothing is enlarged: a crop 1920 wide is saved as a 960 still, while
 * one 600 wide stays 600 as a still and shrinks to 480 in the strip.
 */
const widest = { still: 960, strip: 480 };

/**
 * A plan that fails is reported and left out while the others go on. An abort is not reported as a
 * failure; it throws when the next plan begins.
 */
async function see(plans: readonly ChangePlan[], look: Look, signal: AbortSignal): Promise<Map<ChangePlan, Seen>> {
  const seen = new Map<ChangePlan, Seen>();
  await look(async ({ page, size }) => {
    for (const plan of plans) {
      signal.throwIfAborted();
      try {
        const at = clearlyIn(plan.at, page.seconds);
        const one: Seen = {
          size,
          boxes: await page.boxesAt(at, plan.selectors),
          still: await page.pictureAt(at),
          strip: [],
        };
        // Frame n lies n / stripFps seconds after the strip's start. The pictures are taken one
        // after another because they share one page.
        for (let frame = 0; frame < plan.strip.frames; frame++)
          one.strip.push(await page.pictureAt(clearlyIn(plan.strip.start + frame / stripFps, page.seconds)));
        // Stored only when every picture is there, so a plan in the map is always complete.
        seen.set(plan, one);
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
  // The second pass asks only for plans that the first one saw, which is why the lookup below
  // cannot miss. A plan that fails in either film gets no entries.
  for (const [plan, after] of await see([...before.keys()], films.after, signal)) {
    const [was, dir] = [before.get(plan)!, `${folder}/change-${plan.number}`];
    const box = unionOf([...was.boxes, ...after.boxes]);
    // With no box in either film, there is nothing to crop around and the whole frame is used.
    const rect = box ? cropAround(box, was.size) : { left: 0, top: 0, ...was.size };
    const save = async (name: string, picture: Uint8Array, width: number) => {
      // The run may have given the film another size.
      const framed =
        was.size.width === after.size.width && was.size.height === after.size.height
          ? sharp(picture).extract(rect)
          : sharp(picture);
      await writeInside(
        project,
        `${dir}/${name}.jpg`,
        await framed.resize({ width, withoutEnlargement: true }).jpeg().toBuffer(),
      );
    };
    // The keys become file names: was.jpg and after.jpg for the stills, was-0.jpg, was-1.jpg and
    // so on for the strips. The entries below rely on them.
    for (const [name, { still, strip }] of Object.entries({ was, after })) {
      await save(name, still, widest.still);
      for (const [frame, picture] of strip.entries()) await save(`${name}-${frame}`, picture, widest.strip);
    }
    // Turns pixels of the frame into shares of the crop: with a crop at left 100 and 400 wide, a
    // box at left 200 and 100 wide gets x 0.25 and width 0.25.
    const share = (one: Bounds | null | undefined) =>
      one
        ? {
            x: (one.left - rect.left) / rect.width,
            y: (one.top - rect.top) / rect.height,
            width: one.width / rect.width,
            height: one.height / rect.height,
          }
        : undefined;
    const { key, selectors, strip } = plan;
    // Boxes are matched to selectors by position, so both lists must keep the plan's order. An
    // element found in only one film has undefined on the other side.
    const boxes = selectors.map((_, place) => ({ was: share(was.boxes[place]), after: share(after.boxes[place]) }));
    const { left: x, top: y, width, height } = rect;
    entries.push(
      { kind: 'still', key, was: `${dir}/was.jpg`, after: `${dir}/after.jpg`, boxes, rect: { x, y, width, height } },
      { kind: 'strip', key, dir, ...strip, fps: stripFps },
    );
  }
  return entries;
}
