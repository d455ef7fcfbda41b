/**
 * What a click, a box or several of them mean on a picture. The model tells what a picture is of; run on the part around a
 * click it tells what stands there. Where it sees nothing, and where a thing is to be divided, the picture's own colours
 * and edges decide.
 */
import type { SelectionPick, SelectionPrompts } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Bounds } from '@vantora/studio-contracts/units.ts';
import { type Plane, planeOf, resizePlane, type Rgb } from './raster.ts';
import { alikeAround, combined, divide, extentOf, goesBeyond, partsUnder } from './regions.ts';
import type { FindSubject } from './subjectModel.ts';

export interface Choosing {
  picture: Rgb;
  /** The same in a size that is quick to think in. */
  small: Rgb;
}

type Place = [x: number, y: number];

/** "subject": what the picture is of. */
export type Wanted = 'subject' | (SelectionPrompts & { pick: SelectionPick });

const kept = 24;
/** Of the picture's sides: how much is looked at around a click. */
const closeLook = 0.45;
/** Of three colours together, in bytes: from a wide to a narrow idea of what is alike. */
const tolerances = [120, 70, 36];

export function createSelections({ picture, small }: Choosing, find: FindSubject) {
  const known = new Map<string, Promise<Plane>>();
  const scale = small.width / picture.width;
  const smallPlace = ([x, y]: Place): Place => [x * scale, y * scale];

  function remembered(key: string, make: () => Promise<Plane>): Promise<Plane> {
    const before = known.get(key);
    if (before) return before;
    const made = make();
    known.set(key, made);
    made.catch(() => known.delete(key));
    if (known.size > kept) known.delete([...known.keys()].find((one) => one !== 'subject' && one !== key)!);
    return made;
  }

  function smallPart(part: Bounds): Bounds {
    const [left, top] = [Math.round(part.left * scale), Math.round(part.top * scale)];
    return {
      ...{ left, top },
      width: Math.min(small.width - left, Math.max(1, Math.round(part.width * scale))),
      height: Math.min(small.height - top, Math.max(1, Math.round(part.height * scale))),
    };
  }

  /** What the model sees in a part of the picture, on an empty plane. */
  const lookAt = (part: Bounds): Promise<Plane> =>
    remembered(`part ${JSON.stringify(part)}`, async () => {
      const { height, left, top, width } = smallPart(part);
      const found = resizePlane(await find(picture, part), { width, height });
      const whole = planeOf(small);
      for (let y = 0; y < height; y++)
        whole.data.set(found.data.subarray(y * width, (y + 1) * width), (top + y) * small.width + left);
      return whole;
    });

  function grown({ height, left, top, width }: Bounds, by: number): Bounds {
    const [right, bottom] = [left + width * (1 + by), top + height * (1 + by)].map(Math.round) as [number, number];
    const from = {
      left: Math.min(picture.width - 1, Math.max(0, Math.round(left - width * by))),
      top: Math.min(picture.height - 1, Math.max(0, Math.round(top - height * by))),
    };
    return {
      ...from,
      width: Math.max(1, Math.min(picture.width, right) - from.left),
      height: Math.max(1, Math.min(picture.height, bottom) - from.top),
    };
  }

  /** A small subject is looked at twice: the model sees it larger then. What it would cut through stays as first seen. */
  const subject = () =>
    remembered('subject', async () => {
      const first = await lookAt({ left: 0, top: 0, width: picture.width, height: picture.height });
      const extent = extentOf(first);
      if (!extent || extent.width > small.width * 0.6 || extent.height > small.height * 0.6) return first;
      const part = grown(
        {
          left: extent.left / scale,
          top: extent.top / scale,
          width: extent.width / scale,
          height: extent.height / scale,
        },
        0.15,
      );
      const closer = await lookAt(part);
      return extentOf(closer) && !goesBeyond(closer, smallPart(part)) ? closer : first;
    });

  /** One click: the whole thing first, then smaller parts of it. */
  async function under(point: Place, pick: SelectionPick): Promise<Plane> {
    const place = smallPlace(point);
    const found: Plane[] = [];
    const add = (one: Plane | undefined) => {
      const last = found.at(-1);
      const part = one && last ? combined(one, last, Math.min) : one;
      if (part && (!last || sumOf(part) < 0.9 * sumOf(last))) found.push(part);
    };
    add(partsUnder(await subject(), [place]));
    if (found.length <= pick) {
      const [width, height] = [picture.width * closeLook, picture.height * closeLook];
      const part = grown({ left: point[0] - width / 2, top: point[1] - height / 2, width, height }, 0);
      add(partsUnder(await lookAt(part), [place]));
    }
    for (const tolerance of tolerances) if (found.length <= pick) add(alikeAround(small, place, tolerance));
    return found[Math.min(pick, found.length - 1)]!;
  }

  async function inBox([left, top, right, bottom]: NonNullable<SelectionPrompts['box']>): Promise<Plane> {
    const box = { left, top, width: right - left, height: bottom - top };
    const seen = await lookAt(grown(box, 0.1));
    const found = planeOf(small);
    const [fromX, fromY, toX, toY] = [left, top, right, bottom].map((side) => Math.round(side * scale)) as [
      number,
      number,
      number,
      number,
    ];
    for (let y = fromY; y < Math.min(toY, small.height); y++)
      for (let x = fromX; x < Math.min(toX, small.width); x++)
        found.data[y * small.width + x] = seen.data[y * small.width + x]!;
    return found;
  }

  async function marked({ box, labels, pick, points }: Exclude<Wanted, 'subject'>): Promise<Plane> {
    const stay = points.filter((_, at) => labels[at] === 1);
    const go = points.filter((_, at) => labels[at] === 0).map(smallPlace);
    if (points.length === 1 && stay.length === 1 && !box) return under(stay[0]!, pick);
    let mask = box ? await inBox(box) : planeOf(small);
    for (const point of stay)
      if (!partsUnder(mask, [smallPlace(point)])) mask = combined(mask, await under(point, 0), Math.max);
    if (go.length === 0) return mask;
    if (stay.length > 0) return divide(small, mask, stay.map(smallPlace), go);
    for (const place of go) {
      const away = alikeAround(small, place, tolerances[1]!);
      mask = combined(mask, away, (kept, gone) => Math.min(kept, 1 - gone));
    }
    return mask;
  }

  return {
    choose: (wanted: Wanted): Promise<Plane> =>
      wanted === 'subject' ? subject() : remembered(JSON.stringify(wanted), () => marked(wanted)),

    /** Without what hangs together with none of the clicked points. */
    onlyClicked(wanted: Wanted, mask: Plane): Plane {
      if (wanted === 'subject') return mask;
      const stay = wanted.points.filter((_, at) => wanted.labels[at] === 1);
      if (stay.length === 0) return mask;
      const parts = partsUnder(mask, stay.map(smallPlace));
      if (!parts) throw new Refusal('Nothing is selected there. Click on the thing itself.');
      return parts;
    },
  };
}

export type Selections = ReturnType<typeof createSelections>;

const sumOf = ({ data }: Plane) => data.reduce((sum, value) => sum + value, 0);
