import type { PictureMask } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { stat } from 'node:fs/promises';
import { drawFrame, type DrawRequest, follow, type FollowRequest } from './frames.ts';
import { type CleanRequest, cutOut, type CutRequest, otherSize, writeCleaned } from './makePicture.ts';
import { clippedSides, drawOverlay } from './overlay.ts';
import type { Rgb } from './raster.ts';
import { refineEdge } from './refineEdge.ts';
import { removeThing } from './removeThing.ts';
import { type Choosing, createSelections, type Selections, type Wanted } from './selections.ts';
import type { FindSubject } from './subjectModel.ts';

/** Things are chosen on a picture whose longer side is at most this. */
const smallSide = 1024;
/** A decoded photo takes some 40 MB. */
const mostOpen = 2;

/** A picture that is worked on: where it lies, and its state when that began. */
export interface OpenedPicture {
  file: string;
  imageKey: string;
}

export interface PictureOperations {
  prepare: (what: { file: string }) => Promise<Size & { imageKey: string }>;
  /** The mask as it is thought of: smaller than the picture, and good for showing it. */
  choose: (what: OpenedPicture & { wanted: Wanted }) => Promise<PictureMask>;
  finalize: (what: OpenedPicture & { wanted: Wanted; onlyClicked: boolean }) => Promise<PictureMask>;
  fill: (what: OpenedPicture & { mask: PictureMask; workSize: number; dilate: number }) => Promise<Uint8Array>;
  /** For an agent that looks at the picture, or at a selection on it. `clipped`: sides of its box that cut through it. */
  showAgent: (
    what: OpenedPicture & { wanted: Wanted | null; onlyClicked?: boolean },
  ) => Promise<Size & { jpeg: Uint8Array; clipped: string[] }>;
  followThing: (what: FollowRequest) => Promise<Uint8Array>;
  drawFrame: (what: DrawRequest) => Promise<Uint8Array>;
  cutOut: (what: CutRequest) => Promise<void>;
  writeCleaned: (what: CleanRequest) => Promise<void>;
  /** Says that the engine runs. */
  launchCheck: (nothing: object) => Promise<void>;
}

interface Opened extends Choosing {
  selections: Selections;
}

/** Ends with the time and the size of the file that was read. */
const pictureKey = async (file: string): Promise<string> => {
  const { mtimeMs, size } = await stat(file);
  return `${file}|${mtimeMs}|${size}`;
};

async function decode(file: string): Promise<Choosing> {
  const read = async (picture: Awaited<ReturnType<typeof openPicture>>): Promise<Rgb> => {
    const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
    return { data, width: info.width, height: info.height };
  };
  const picture = await read((await openPicture(file)).rotate().toColourspace('srgb').removeAlpha());
  const raw = { width: picture.width, height: picture.height, channels: 3 } as const;
  const inside = { fit: 'inside', withoutEnlargement: true } as const;
  return {
    picture,
    small: await read((await openPicture(picture.data, { raw })).resize(smallSide, smallSide, inside)),
  };
}

function maskOf({ height, width }: Size, alpha: Uint8Array): PictureMask {
  let area = 0;
  for (const value of alpha) if (value > 127) area++;
  return { width, height, alpha, area };
}

export function createOperations(find: FindSubject): PictureOperations {
  const open = new Map<string, Promise<Opened>>();

  /** The engine may have ended in between: then the picture is read again, unless it is another one by now. */
  async function openedAs({ file, imageKey }: OpenedPicture): Promise<Opened> {
    const known = open.get(imageKey);
    if (known) return known;
    if ((await pictureKey(file)) !== imageKey)
      throw new Refusal('The picture has changed since it was opened. Close it and open it again.');
    const opening = decode(file).then((decoded) => ({ ...decoded, selections: createSelections(decoded, find) }));
    open.set(imageKey, opening);
    opening.catch(() => open.delete(imageKey));
    if (open.size > mostOpen) open.delete(open.keys().next().value!);
    return opening;
  }

  return {
    launchCheck: async () => undefined,
    async prepare({ file }) {
      const imageKey = await pictureKey(file);
      const opened = await openedAs({ file, imageKey });
      // Nearly every selection begins with it.
      opened.selections.choose('subject').catch(() => {});
      return { imageKey, width: opened.picture.width, height: opened.picture.height };
    },
    async choose({ wanted, ...what }) {
      const { selections, small } = await openedAs(what);
      return maskOf(small, refineEdge(small, small, await selections.choose(wanted)));
    },
    async finalize({ onlyClicked, wanted, ...what }) {
      const { picture, selections, small } = await openedAs(what);
      const whole = await selections.choose(wanted);
      const rough = onlyClicked ? selections.onlyClicked(wanted, whole) : whole;
      return maskOf(picture, refineEdge(picture, small, rough));
    },
    async showAgent({ onlyClicked, wanted, ...what }) {
      const { picture, selections, small } = await openedAs(what);
      const size = { width: small.width, height: small.height };
      if (wanted === null) return { ...size, jpeg: await drawOverlay(small, undefined), clipped: [] };
      const whole = await selections.choose(wanted);
      const alpha = refineEdge(small, small, onlyClicked ? selections.onlyClicked(wanted, whole) : whole);
      const scale = small.width / picture.width;
      const box = wanted === 'subject' ? null : wanted.box;
      const clipped = box ? clippedSides(alpha, small, box.map((side) => side * scale) as typeof box) : [];
      return { ...size, jpeg: await drawOverlay(small, alpha), clipped };
    },
    followThing: (what) => follow(find, what),
    drawFrame,
    cutOut,
    writeCleaned,
    async fill({ dilate, mask, workSize, ...what }) {
      const { picture } = await openedAs(what);
      if (mask.width !== picture.width || mask.height !== picture.height) throw new Refusal(otherSize);
      const { data, height, width } = await removeThing(picture, mask, { dilate, workSize });
      return (await openPicture(data, { raw: { width, height, channels: 3 } })).png({ compressionLevel: 3 }).toBuffer();
    },
  };
}
