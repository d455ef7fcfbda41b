/*
 * Turns a selection on a picture into a new file in the project: a cut-out, the picture without an
 * object, or without its background. `commitPicture` first refuses requests that no longer fit the
 * disk, then has the engine write to a temporary file, and last hands that file to `placeResult`
 * with callbacks that change the page and build the media record. What a record keeps under
 * `pictureEdit` is what a later request with `corrects` is tested against, once before the picture
 * is made and once against the page itself.
 */
import { cleanedPictureMarkup } from '@vantora/core/source/derived/changedInPlace.ts';
import { cutoutMarkup } from '@vantora/core/source/derived/cutoutMarkup.ts';
import { CLEANED, CUTOUT, DERIVED, fileShown, type PagePlace } from '@vantora/core/source/derived/derivedNames.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { readMediaRecords } from '@vantora/media/mediaManifest.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { MediaRecord } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { PictureCommit, PictureCommitted } from '@vantora/studio-contracts/media/pictureCommit.ts';
import type { PictureMask } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Bounds, Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { insideProject, mkdirInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { randomUUID } from 'node:crypto';
import { rm, stat } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { maskBounds } from './engine/makePicture.ts';
import type { PictureEngine } from './engine/pictureEngine.ts';
import { placeResult, type Shown } from './placeResult.ts';

export interface CommitParts {
  engine: Pick<PictureEngine, 'request'>;
  writes: Pick<ProjectWrites, 'change'>;
}

interface PictureEdit {
  /**
   * The part of the image key from its first bar on, which is compared with the time and size of
   * the file.
   */
  sourceKey: string;
  target: string;
  page: ProjectPath | null;
  /**
   * The edit note that the element bore before the first result; corrections hand it on unchanged.
   */
  beforeEdit: string | null;
  corrects: ProjectPath | null;
}
type Earlier = MediaRecord & {
  provenance: { provider: string; parentOf: ProjectPath; element: string | null; pictureEdit: PictureEdit };
};

const changed = 'The picture has changed since it was opened. Open it again, then select anew.';
const noLongerFits = 'The picture that this would correct has changed since. Make a new one instead.';
/** What fills holes where no model does. */
const filler = 'patches';

/**
 * Gives, say, `|1700|512`, or undefined for a missing file. The bar in front makes `endsWith`
 * compare whole numbers: without it a key ending in `|91700|512` would fit too.
 */
const stateOf = async (file: string) => {
  const facts = await unlessMissing(stat(file));
  return facts && `|${facts.mtimeMs}|${facts.size}`;
};

/** The new picture, the page that shows it and its line in the media list are one step of the history. */
export async function commitPicture(
  { engine, writes }: CommitParts,
  project: Folder,
  change: PictureCommit,
): Promise<PictureCommitted> {
  const { assetPath, corrects, imageKey, mask } = change;
  const file = await insideProject(project, assetPath);
  const state = await stateOf(file);
  if (!state || !imageKey.endsWith(state)) throw new Refusal(changed);
  const earlier = corrects === undefined ? undefined : await earlierResult(project, change, corrects, state);
  const object = change.label?.trim() || 'subject';
  /** The picture itself changes; a cut-out lies over it. */
  const isInPlace = change.verb !== 'cutOut';
  const bounds = maskBounds(mask);
  if (!bounds) throw new Refusal('Nothing is selected yet.');
  const isShown = change.targetVnaId !== null || change.targetSelector !== null;

  const element: PatchTarget = {
    ...(change.targetVnaId !== null && { vnaId: change.targetVnaId }),
    ...(change.targetSelector !== null && { selector: change.targetSelector }),
  };
  const page = change.targetFile ?? earlier?.provenance.pictureEdit.page ?? undefined;
  const room = await mkdirInside(project, `${sideFolder}/incoming`);
  const wanted = wantedPath(change, object);
  const made = join(room, `${randomUUID()}${posix.extname(wanted)}`);
  try {
    await makePicture(made);
    return await placeResult<Shown & { beforeEdit: string | null }>(writes, project, {
      label: {
        cutOut: `Cut out the ${object}`,
        removeObject: `Removed the ${object}`,
        removeBackground: 'Removed the background',
      }[change.verb],
      ...{ file: made, wanted, target: isShown ? { element, page } : undefined },
      // Works on the page as it is handed over after the picture was made, which may have taken
      // long. A refusal here stops the commit although the picture exists.
      show(html, place, picture) {
        if (earlier) assertStillShown(html, place, { earlier, isInPlace, target: element });
        return changedPage(html, place, element, picture);
      },
      record: recordOf,
    });
  } finally {
    // Runs after failures as well; `force` lets it pass when the file was moved or never written.
    await rm(made, { force: true });
  }

  async function makePicture(to: string): Promise<void> {
    if (change.verb === 'removeObject') {
      if (!(change.fill?.png instanceof Uint8Array)) throw new Refusal('Remove it first, then press Done.');
      return engine.request('writeCleaned', { file, png: change.fill.png, mask, to });
    }
    // Over a picture on a page the cut-out keeps the full size, and its styles go into the markup
    // instead of the pixels.
    if (isShown && !isInPlace) return engine.request('cutOut', { file, mask, to });
    const styles = change.styles ?? { outline: false, shadow: false, texture: null };
    const texture = styles.texture && (await insideProject(project, styles.texture.projectPath));
    // Here the looks are drawn into the pixels. Only a result without a place on a page is
    // cropped; one that takes a picture's place must stay as large.
    return engine.request('cutOut', {
      file,
      mask,
      to,
      isCropped: !isShown,
      looks: { styles, ...(texture && { texture }) },
    });
  }

  function changedPage(html: string, place: PagePlace, target: PatchTarget, picture: ProjectPath) {
    // On a correction the element already bears the note of the result that is replaced, so the
    // older one comes from the record.
    const beforeEdit = earlier
      ? earlier.provenance.pictureEdit.beforeEdit
      : (openSource(html).find(target)?.getAttribute(DERIVED.edit) ?? null);
    if (isInPlace) {
      const gone =
        change.verb === 'removeObject'
          ? { object, where: placeInWords(bounds!, mask) }
          : { object: 'background', where: 'all around' };
      // `asset` is what the element shows at present: on a correction that is the earlier result,
      // not the first picture.
      const request = { target, asset: corrects ?? assetPath, file: picture, ...gone, ...(earlier && { beforeEdit }) };
      return { ...cleanedPictureMarkup(html, place, request), beforeEdit };
    }
    // The middle of the thing as shares of the picture: bounds from 0 to 100 in a width of 200
    // give x = 0.25.
    const origin = {
      x: (bounds!.left + bounds!.width / 2) / mask.width,
      y: (bounds!.top + bounds!.height / 2) / mask.height,
    };
    const styles = change.styles ?? { outline: false, shadow: false, texture: null };
    const replaces = earlier?.provenance.element ?? change.replacesVnaId ?? null;
    const request = { target, asset: assetPath, file: picture, object, origin, styles, replaces };
    return { ...cutoutMarkup(html, place, request), beforeEdit };
  }

  function recordOf(
    path: ProjectPath,
    shown: { vnaId?: string; page: ProjectPath; beforeEdit: string | null } | undefined,
  ) {
    // Removing a background is recorded as a cut-out: it too is transparent and comes from the
    // same engine call.
    const isCleaned = change.verb === 'removeObject';
    const { height: h, left: x, top: y, width: w } = bounds!;
    const pictureEdit: PictureEdit = {
      sourceKey: imageKey.slice(imageKey.indexOf('|')),
      target: change.targetVnaId ?? assetPath,
      page: shown?.page ?? null,
      beforeEdit: shown?.beforeEdit ?? null,
      corrects: corrects ?? null,
    };
    return {
      type: 'image',
      path,
      source: 'derived',
      description: isCleaned
        ? `${assetPath} with the ${object} removed`
        : `${object.charAt(0).toUpperCase()}${object.slice(1)} cutout from ${assetPath}`,
      transparent: !isCleaned,
      provenance: {
        provider: isCleaned ? CLEANED : CUTOUT,
        parentOf: assetPath,
        element: shown?.vnaId ?? null,
        pictureEdit,
        model: isCleaned ? filler : 'subject',
        prompts: change.prompts,
        bounds: { x, y, w, h },
        ...(isCleaned && { fill: { engine: filler, workSize: change.fill.workSize, dilate: change.fill.dilate } }),
      },
    };
  }
}

/**
 * For a dog in `assets/Photo (1).png` this gives `Photo (1)-dog-cutout.png` or `Photo
 * (1)-without-dog.png` in the same folder. Letters and digits of all scripts stay; each run of
 * other characters becomes one hyphen.
 */
function wantedPath({ assetPath, verb }: PictureCommit, object: string): ProjectPath {
  const { dir, ext, name } = posix.parse(assetPath);
  const words = object
    .toLowerCase()
    .replaceAll(/[^\p{L}\p{N}]+/gu, '-')
    .slice(0, 40);
  if (verb === 'removeBackground') return posix.join(dir, `${name}-without-background.png`);
  if (verb === 'cutOut') return posix.join(dir, `${name}-${words}-cutout.png`);
  // A cleaned picture is recorded as not transparent, so a JPEG may stay one; the other two need
  // the alpha of a PNG.
  return posix.join(dir, `${name}-without-${words}${/^\.jpe?g$/i.test(ext) ? '.jpg' : '.png'}`);
}

/** "top left", "centre", "bottom": told to agents, and kept with the picture. */
function placeInWords({ height, left, top, width }: Bounds, mask: PictureMask): string {
  // Gives 0, 1 or 2: 50 of 200 is 0.75, so 0. The limit is for a point at the very end, where the
  // division gives 3.
  const third = (at: number, whole: number) => Math.min(2, Math.floor((at * 3) / whole));
  const row = ['top', '', 'bottom'][third(top + height / 2, mask.height)]!;
  const column = ['left', '', 'right'][third(left + width / 2, mask.width)]!;
  return [row, column].filter(Boolean).join(' ') || 'centre';
}

/** The record of a result that is to be corrected, when it still stands as it was made. */
async function earlierResult(
  project: Folder,
  change: PictureCommit,
  path: ProjectPath,
  state: string,
): Promise<Earlier> {
  const records = (await readMediaRecords(project)) as Earlier[];
  // The last line for a path counts, as the list may hold older ones.
  const earlier = records.findLast((record) => record.path === path);
  const edit = earlier?.provenance?.pictureEdit;
  if (!earlier || !edit) throw new Refusal(noLongerFits);
  const isThere = async (other: ProjectPath) => (await stateOf(await insideProject(project, other))) !== undefined;
  const others = records.filter((record) => record.provenance?.pictureEdit?.corrects === path);
  // Without a page nothing shows which result is the current one, so a correction whose file still
  // exists tells it. After an undo that took that file away, the earlier result can be corrected
  // again.
  const isReplaced =
    edit.page === null && (await Promise.all(others.map((other) => isThere(other.path)))).includes(true);
  const fits =
    !isReplaced &&
    edit.target === (change.targetVnaId ?? change.assetPath) &&
    (earlier.provenance.provider === CLEANED) === (change.verb === 'removeObject') &&
    edit.sourceKey.endsWith(state) &&
    (await isThere(path));
  if (!fits) throw new Refusal(noLongerFits);
  return earlier;
}

function assertStillShown(
  html: string,
  place: PagePlace,
  { earlier, isInPlace, target }: { earlier: Earlier; isInPlace: boolean; target: PatchTarget },
): void {
  const { path, provenance } = earlier;
  const source = openSource(html);
  const [picture, element] = [source.find(target), source.find({ vnaId: provenance.element ?? '' })];
  // Resolves `src` from the page's place, so different spellings of one file are equal.
  const shows = (one: typeof picture, file: ProjectPath) => fileShown(one?.getAttribute('src') ?? null, place) === file;
  // In place, the element itself must show the earlier result. A cut-out must still be marked as
  // one and hold the result, and the picture beneath it must still show what it was cut from.
  const isShown = isInPlace
    ? element !== null && shows(picture, path)
    : element?.getAttribute(DERIVED.madeBy) === CUTOUT &&
      element.querySelectorAll('img').some((one) => shows(one, path)) &&
      shows(picture, provenance.parentOf);
  if (!isShown) throw new Refusal(noLongerFits);
}
