/*
 * Answers a page's calls about selecting things on a picture. Preparing comes first: it checks the
 * path and remembers the picture under its key, and later calls name that key or a selection's
 * token. A selection is remembered as the question that was asked, not as its result, so
 * finalizing puts the same question to the engine again. Both memories live in the closure and
 * drop their first entry past a limit; a call that names a dropped one is refused.
 */
import { normalizePrompts } from '@vantora/pictures/normalizePrompts.ts';
import type { OpenedPicture } from '@vantora/pictures/engine/operations.ts';
import type { Wanted } from '@vantora/pictures/engine/selections.ts';
import type { PictureEngine } from '@vantora/pictures/engine/pictureEngine.ts';
import type { PictureModels } from '@vantora/pictures/pictureModels.ts';
import type { imageBridge } from '@vantora/studio-contracts/bridge/areas/image.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { PictureMask, PictureSelection } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import type { Emit } from '../host.ts';
import type { ProjectService } from '../projects/projectService.ts';

type SelectionHandlers = Pick<
  Handlers<typeof imageBridge>,
  | 'image:status'
  | 'image:ensureModels'
  | 'image:cancelModels'
  | 'image:prepare'
  | 'image:subject'
  | 'image:segment'
  | 'image:finalize'
  | 'image:fill'
>;

export interface SelectionParts {
  emit: Emit;
  engine: PictureEngine;
  models: PictureModels;
  projects: Pick<ProjectService, 'open'>;
}

/** Of pictures, and of selections on them. */
const mostKnown = 200;
const mostGrown = 400;

/**
 * Rounds, then clamps. What is not a number becomes the lower bound: with 64 and 1024, 700.4 gives
 * 700, 5000 gives 1024, and undefined gives 64.
 */
const numberIn = (value: unknown, least: number, most: number) =>
  Math.min(most, Math.max(least, Math.round(Number(value)) || least));

/**
 * One byte for each pixel: a mask of 4 by 3 needs exactly 12. A missing mask gives false before
 * its width and height are read.
 */
export function isMask(mask: PictureMask): boolean {
  return mask?.alpha instanceof Uint8Array && mask.alpha.length === mask.width * mask.height;
}

export function buildSelectionHandlers({ emit, engine, models, projects }: SelectionParts): SelectionHandlers {
  /** A key is a page's word for a picture that it was shown, and never a path to open. */
  const known = new Map<string, OpenedPicture & Size>();
  // Holds the picture itself and not its key, so a selection can still be finalized after its
  // picture has dropped out of the known ones.
  const selections = new Map<string, { picture: OpenedPicture; wanted: Wanted }>();
  let last = 0;
  // The download that was started last, and so the only one that a cancel reaches.
  let downloading: AbortController | undefined;

  function pictureOf(imageKey: string): OpenedPicture & Size {
    const picture = known.get(imageKey);
    if (!picture) throw new Refusal('This picture is not open any more. Close it and open it again.');
    return picture;
  }

  async function choose(picture: OpenedPicture, wanted: Wanted): Promise<PictureSelection> {
    const preview = await engine.request('choose', { ...picture, wanted });
    // Counted up after the engine has answered and never used again, so a dropped token cannot
    // come to mean another selection.
    const token = `selection-${++last}`;
    selections.set(token, { picture, wanted });
    // A Map gives its keys in the order they were first set, so the first is the oldest: the 201st
    // selection pushes out the first.
    if (selections.size > mostKnown) selections.delete(selections.keys().next().value!);
    return { token, preview };
  }

  return {
    async 'image:status'() {
      const left = await models.missing();
      return left
        ? { supported: true, ...left, video: true }
        : { supported: false, models: {}, runtimeBytes: 0, video: false };
    },
    async 'image:ensureModels'({ signal }, ids) {
      const mine = new AbortController();
      downloading = mine;
      try {
        return await models.ensure(ids, {
          signal: AbortSignal.any([signal, mine.signal]),
          onProgress: (progress) => emit('image:modelProgress', progress),
        });
      } finally {
        // A later call may have put its own controller here by now. Clearing it without this check
        // would leave that download with no way to be cancelled.
        if (downloading === mine) downloading = undefined;
      }
    },
    'image:cancelModels': () => downloading?.abort(),

    async 'image:prepare'(_event, { assetPath, projectId }) {
      const file = await insideProject(await projects.open.check(projectId), assetPath);
      const prepared = await engine.request('prepare', { file });
      // A picture prepared again under the same key replaces its entry but keeps its old place in
      // the order of dropping.
      known.set(prepared.imageKey, { file, ...prepared });
      if (known.size > mostKnown) known.delete(known.keys().next().value!);
      return prepared;
    },
    'image:subject': async (_event, { imageKey }) => choose(pictureOf(imageKey), 'subject'),
    async 'image:segment'(_event, { imageKey, pick, purpose, ...marks }) {
      try {
        const picture = pictureOf(imageKey);
        const prompts = normalizePrompts(marks, picture);
        // The await matters: without it, a rejected choice would pass by the catch below. A pick
        // of 1 gives 1, while 7 or undefined finds nothing in the list and gives 0.
        return await choose(picture, { ...prompts, pick: ([0, 1, 2] as const)[pick] ?? 0 });
      } catch (failure) {
        // A hand that moves over a picture is not told of each thing that cannot be.
        if (purpose === 'hover' || failure instanceof Refusal) return { error: (failure as Error).message };
        throw failure;
      }
    },
    async 'image:finalize'(_event, { onlyClicked, token }) {
      const selection = selections.get(token);
      if (!selection) throw new Refusal('This selection is too old. Select again.');
      const { picture, wanted } = selection;
      return engine.request('finalize', { ...picture, wanted, onlyClicked: onlyClicked === true });
    },
    async 'image:fill'(_event, { dilate, imageKey, mask, workSize }) {
      const picture = pictureOf(imageKey);
      if (!isMask(mask)) throw new Refusal('Nothing is selected yet.');
      return engine.request('fill', {
        ...picture,
        mask,
        workSize: numberIn(workSize, 64, 1024),
        dilate: numberIn(dilate, 0, mostGrown),
      });
    },
  };
}
