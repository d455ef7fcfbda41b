/*
 * Turns a selection into one mask, either as a quick preview or at the picture's full size. Both
 * ways look up the regions first, read a mask from each, and lay them together with the strokes in
 * `composeMask`; they differ only in the output size and in how a mask is read. Answers are kept
 * per segmenter, so a new stroke costs no new engine call, and a final mask reuses the regions
 * that the preview found.
 */
import type { PictureVerb } from '@vantora/studio-contracts/media/pictureCommit.ts';
import type {
  PictureMask,
  PictureSelection,
  SelectionPrompts,
} from '@vantora/studio-contracts/media/pictureSelection.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { composeMask } from './masks.ts';
import { hasPrompts, type PicturePoint, type Selection } from './selection.ts';

export type PictureEngine = Pick<
  typeof desktop.image,
  'prepare' | 'subject' | 'segment' | 'finalize' | 'fill' | 'commit'
>;
export type PreparedPicture = Awaited<ReturnType<PictureEngine['prepare']>>;

const FAILED = "The selection didn't work. Try again.";

const alone = (point: PicturePoint): SelectionPrompts => ({ points: [point], labels: [1], box: null });

/** Makes masks out of what the person has marked. Whatever was found once is not looked for again. */
export function createSegmenter(engine: PictureEngine, picture: PreparedPicture) {
  const { imageKey } = picture;
  // Only the newest answer is kept, so going back to earlier prompts asks again.
  let last: { asked: string; found: PictureSelection } | undefined;
  let subject: Promise<PictureSelection> | undefined;
  // Holds promises and not results, so that two calls at the same time share one request.
  const regions = new Map<string, Promise<PictureSelection>>();

  async function segment(ask: Omit<Parameters<PictureEngine['segment']>[0], 'imageKey'>): Promise<PictureSelection> {
    const answer = await engine.segment({ imageKey, ...ask });
    // An empty error text falls back to the general sentence.
    if ('error' in answer) throw new Error(answer.error || FAILED);
    return answer;
  }

  async function clicked(selection: Selection): Promise<PictureSelection | undefined> {
    if (!hasPrompts(selection)) return undefined;
    const { prompts, pick } = selection;
    // Arrays are compared by their text, as edits make new ones; `pick` belongs to it, since
    // another pick is another answer.
    const asked = JSON.stringify([prompts, pick]);
    if (last?.asked === asked) return last.found;
    const found = await segment({ ...prompts, pick, purpose: 'select' });
    last = { asked, found };
    return found;
  }

  function region(point: PicturePoint): Promise<PictureSelection> {
    // [12, 40] becomes "12,40", so equal points share an entry though they are different arrays.
    const key = String(point);
    const known = regions.get(key) ?? segment({ ...alone(point), pick: 0, purpose: 'select' });
    regions.set(key, known);
    // A failure is forgotten, so the next call tries again; the caller still gets the rejection
    // from `known`.
    known.catch(() => regions.delete(key));
    return known;
  }

  async function found(selection: Selection, verb: PictureVerb) {
    if (verb === 'removeBackground') {
      subject ??= engine.subject({ imageKey });
      // Cleared only after the rejection, so this call still waits on the failed promise and a
      // later one starts anew.
      subject.catch(() => (subject = undefined));
    }
    // The results keep the order of `selection.extras`; `compose` pairs each with its sign by
    // place.
    const [base, own, ...extras] = await Promise.all([
      verb === 'removeBackground' ? subject : undefined,
      verb === 'removeBackground' ? undefined : clicked(selection),
      ...selection.extras.map(({ point }) => region(point)),
    ]);
    return { base, own, extras: extras as PictureSelection[] };
  }

  async function compose(
    selection: Selection,
    verb: PictureVerb,
    size: (masks: readonly PictureMask[]) => Size,
    read: (found: PictureSelection, onlyClicked?: boolean) => PictureMask | Promise<PictureMask>,
  ): Promise<PictureMask> {
    const { base, own, extras } = await found(selection, verb);
    // Only the clicked region is read with `nib`; the base and the extras are read whole.
    const [baseMask, clickedMask, ...rest] = await Promise.all([
      base && read(base),
      own && read(own, selection.nib),
      ...extras.map((extra) => read(extra)),
    ]);
    // Used for the size alone, so an absent base or click must not come first.
    const masks = [baseMask, clickedMask, ...rest].filter((mask) => mask !== undefined);
    return composeMask(size(masks), picture, {
      base: baseMask,
      clicked: clickedMask,
      extras: selection.extras.map(({ sign }, place) => ({ mask: rest[place]!, sign })),
      strokes: selection.strokes,
    });
  }

  return {
    /** Quick and smaller than the picture. */
    preview: (selection: Selection, verb: PictureVerb) =>
      compose(
        selection,
        verb,
        ([first]) => {
          // The first mask sets the size, and `composeMask` samples the others to it.
          if (first) return { width: first.width, height: first.height };
          // With strokes alone there is no mask to go by: 4096 × 2048 becomes 1024 × 512, and a
          // smaller picture is not enlarged.
          const by = Math.min(1, 1024 / Math.max(picture.width, picture.height));
          return { width: Math.round(picture.width * by), height: Math.round(picture.height * by) };
        },
        ({ preview }) => preview,
      ),
    /** At the picture's size, with a clean edge. */
    final: (selection: Selection, verb: PictureVerb) =>
      compose(
        selection,
        verb,
        () => ({ width: picture.width, height: picture.height }),
        ({ token }, onlyClicked) => engine.finalize({ token, ...(onlyClicked && { onlyClicked }) }),
      ),
    /** What lies under the pointer. */
    hover: async (point: PicturePoint) => (await segment({ ...alone(point), pick: 0, purpose: 'hover' })).preview,
  };
}
