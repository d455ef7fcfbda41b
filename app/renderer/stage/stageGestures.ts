import type { Insets } from '@vantora/core/contract/crop.ts';
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { GestureChange, GestureStart } from '@vantora/studio-contracts/preview/requests.ts';
import type { Box, Point, Size } from '@vantora/studio-contracts/units.ts';
import type { PointerEvent as ReactPointerEvent } from 'react';
import type { HeldLayers } from '../studio/animation/handEdits.ts';
import { GESTURES, type GestureKind } from '../studio/animation/planHandEdit.ts';
import type { PreviewLink } from '../player/previewLink.ts';
import type { Film } from '../studio/film.ts';
import { whyImmovable } from '../studio/layers/dragVerdict.ts';
import { areCaptions } from '../studio/layers/selectElement.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { useGuides } from './guides/guides.ts';
import { snapBox, type SnapLine } from './snapBox.ts';
import { sizeFromCorner, turn } from './turnedBox.ts';

/** Screen pixels. */
const THRESHOLD = 4;
const SNAP_REACH = 6;
const SMALLEST = 8;

/** A corner of the box, or the middle of a side. */
export interface Grip {
  x: -1 | 0 | 1;
  y: -1 | 0 | 1;
}

export interface GestureTarget {
  selection: DomEditSelection;
  /** They move along. */
  others?: readonly DomEditSelection[];
  /** Where it is now, in composition pixels and degrees. */
  box: Box;
  angle: number;
  /** Around all that moves: this is brought into line with other things. */
  around?: Box;
  /** Its whole animation is meant, as with Alt held. */
  whole?: boolean;
  /** For a crop: what is cut off now, of a box of this size. */
  crop?: { insets: Insets; layout: Size };
}

export interface BoxDrawing {
  insets?: Insets;
  box: Box;
  angle: number;
  lines: SnapLine[];
  /** What the hand makes of it: each a name and a value. */
  readout: string[];
}

const allOf = ({ selection, others = [] }: GestureTarget) => [selection, ...others];

interface GestureParts {
  kind: GestureKind;
  grip?: Grip;
  press: ReactPointerEvent<Element>;
  film: Film;
  /** The hand does not wait until the film has said what it has hold of. Null: nothing that moves. */
  target: Promise<GestureTarget | null>;
  /** Screen pixels to one pixel of the film. */
  scale: number;
  draw: (drawing: BoxDrawing) => void;
  /** The film shows what the gesture has left. */
  onDone: () => void;
  /** What a hand does that has hold of nothing. */
  sweep?: Following;
  /** What a hand does that has hold of something that cannot be moved. Null: it is told why. */
  point?: (held: GestureTarget) => Following | null;
}

interface Following {
  move: (event: PointerEvent) => void;
  end: (kept: boolean) => void;
}

/**
 * The hand moves, sizes or turns something of the picture. Its box is drawn from the hand's own movement; the film
 * follows with the newest place alone, and the file is written at the end.
 */
export function beginGesture({
  kind,
  grip,
  press,
  film,
  target,
  scale,
  draw,
  onDone,
  sweep,
  point,
}: GestureParts): void {
  const { mode } = GESTURES[kind];
  let link: PreviewLink | undefined;
  let letGo: (() => void) | undefined;
  const blocked = film.edits.timelineBlockReason();
  const area = press.currentTarget.closest('[data-film-box]')!.getBoundingClientRect();
  const from = { x: press.clientX, y: press.clientY };
  let held: GestureTarget | null = null;
  let begun: Promise<GestureStart | null> | undefined;
  let start: GestureStart | null = null;
  let layers: HeldLayers | undefined;
  let latest: { moved: Point; event: PointerEvent } | undefined;
  let change: GestureChange | undefined;

  let pointing: Following | null = null;
  let isSweeping = false;
  let hasEnded = false;

  void target.then((found) => {
    held = found;
    isSweeping = !found && !hasEnded;
    link = film.player.link();
    // What the hand has hold of lives in this film alone.
    if (found) letGo = film.player.hold();
    follow();
  });

  const isWhole = () => held?.whole === true || (latest?.event.altKey ?? false);

  const begin = async (wanted: GestureTarget) => {
    const all = allOf(wanted);
    let reason = blocked ?? whyImmovable(all);
    if (reason === null && link) {
      const handles = all.map(({ handle }) => handle);
      start = await link.request('gesture-begin', handles, mode);
      reason = start?.refusal ?? null;
    }
    if (start && reason === null) {
      const holding = film.hold(link!, all, kind);
      // The hand does not wait for what the animations say to it.
      follow();
      layers = await holding;
      reason = layers.refusal(isWhole());
    }
    if (reason === null) return start;
    pointing = (reason !== blocked && point?.(wanted)) || null;
    if (!pointing) film.edits.onNotice(reason);
    else if (latest) pointing.move(latest.event);
    const token = start?.token;
    start = null;
    if (token) await link!.request('gesture-end', token, false);
    onDone();
    return null;
  };

  const follow = () => {
    if (!latest) return;
    const { moved, event } = latest;
    if (isSweeping && Math.hypot(moved.x, moved.y) >= THRESHOLD) sweep?.move(event);
    if (!held) return;
    if (pointing) return pointing.move(event);
    if (!begun && Math.hypot(moved.x, moved.y) < THRESHOLD) return;
    begun ??= begin(held);
    if (!start) return;
    const plan = { move: planMove, size: planSize, turn: planTurn, crop: planCrop }[kind](held, moved, event, start);
    ({ change } = plan);
    const drawing = { lines: [], box: held.box, angle: held.angle, ...plan.drawing };
    draw({ ...drawing, readout: readoutOf(kind, drawing) });
    void link!.requestNewest('gesture', 'gesture-move', start.token, change);
  };

  followPointer(press, {
    onMove(moved, event) {
      latest = { moved, event };
      follow();
    },
    onEnd(kept) {
      hasEnded = true;
      if (isSweeping) sweep?.end(kept);
      const finishing = finish(kept).finally(() => letGo?.());
      void film.saves.expect(finishing.then((done) => done?.saving));
    },
  });

  async function finish(kept: boolean) {
    // A quick hand lets go before the film has said what it had hold of.
    await target;
    const token = (await begun)?.token;
    pointing?.end(kept);
    if (token === undefined || !held) return undefined;
    const alt = isWhole();
    latest = undefined;
    // The last place may still wait behind another one.
    if (kept && change) await link!.request('gesture-move', token, change);
    const ended = await link!.request('gesture-end', token, kept);
    const changed = (ended ?? []).filter(({ changes, by }) => changes.length > 0 || by.angle !== 0);
    const saving = kept && changed.length ? layers?.commit(changed, alt) : undefined;
    onDone();
    return { saving };
  }

  interface Plan {
    change: GestureChange;
    drawing: Partial<Omit<BoxDrawing, 'readout'>>;
  }

  function planMove(
    { box, around = box }: GestureTarget,
    moved: Point,
    { shiftKey, altKey }: PointerEvent,
    { snap }: GestureStart,
  ): Plan {
    const along = { x: moved.x / scale, y: moved.y / scale };
    const locked = shiftKey && (Math.abs(along.x) > Math.abs(along.y) ? 'y' : 'x');
    if (locked) along[locked] = 0;
    const wanted = { ...around, x: around.x + along.x, y: around.y + along.y };
    const { grid, spacing } = useGuides.getState();
    const isFree = altKey || !useStudio.getState().snapping;
    const { by, lines } = snapBox(wanted, {
      others: isFree ? [] : snap,
      ...(grid && !isFree && { grid: spacing }),
      ...(locked && { locked }),
      reach: SNAP_REACH / scale,
    });
    const to = { x: along.x + by.x, y: along.y + by.y };
    return { change: to, drawing: { box: { ...box, x: box.x + to.x, y: box.y + to.y }, lines } };
  }

  /** From a corner pictures keep their proportions, and all else does with Shift; from a side one length alone changes. */
  function planSize({ box, angle, selection }: GestureTarget, moved: Point, { shiftKey }: PointerEvent): Plan {
    const least = SMALLEST / scale;
    const side = grip ?? { x: 1, y: 1 };
    // Along the element's own sides, however it is turned.
    const own = turn(moved, -angle);
    let width = Math.max(least, box.width + (own.x / scale) * side.x);
    let height = Math.max(least, box.height + (own.y / scale) * side.y);
    const isCorner = side.x !== 0 && side.y !== 0;
    if (areCaptions(selection)) {
      // All their lines grow with the one that is seen.
      const factor = isCorner
        ? Math.max(width / box.width, height / box.height)
        : (width / box.width) * (height / box.height);
      [width, height] = [box.width * factor, box.height * factor];
    } else if (isCorner && shiftKey !== /^(?:img|video|canvas|svg)$/.test(selection.tagName)) {
      const factor = Math.max(width / box.width, height / box.height);
      [width, height] = [box.width * factor, box.height * factor];
    }
    const sized = sizeFromCorner(box, angle, side, { width, height });
    const { x, y } = sized.shift;
    const shifts = Math.abs(x) > 0.01 || Math.abs(y) > 0.01;
    const lengths = { ...(side.x !== 0 && { width }), ...(side.y !== 0 && { height }) };
    return { change: { ...lengths, ...(shifts && { x, y }) }, drawing: { box: sized.box } };
  }

  /** One side goes in or out, and never past the one across. */
  function planCrop({ box, angle, crop }: GestureTarget, moved: Point): Plan {
    const { insets: was, layout } = crop!;
    const own = turn(moved, -angle);
    const [by, axis, length] = grip?.x
      ? [own.x * grip.x, ['left', 'right'] as const, 'width' as const]
      : [own.y * grip!.y, ['top', 'bottom'] as const, 'height' as const];
    const [side, across] = (grip!.x || grip!.y) < 0 ? axis : [axis[1], axis[0]];
    const perPixel = layout[length] / (box[length] * scale);
    const most = layout[length] - was[across] - SMALLEST * perPixel;
    const inset = Math.max(0, Math.min(was[side] - by * perPixel, most));
    const insets = { ...was, [side]: inset };
    return { change: { insets }, drawing: { insets } };
  }

  function planTurn({ box, angle }: GestureTarget, _moved: Point, event: PointerEvent): Plan {
    const middle = {
      x: area.left + (box.x + box.width / 2) * scale,
      y: area.top + (box.y + box.height / 2) * scale,
    };
    const towards = ({ x, y }: Point) => (Math.atan2(y - middle.y, x - middle.x) * 180) / Math.PI;
    const turned = angle + towards({ x: event.clientX, y: event.clientY }) - towards(from);
    const step = event.shiftKey ? 15 : 1;
    const wanted = Math.round(turned / step) * step;
    return { change: { angle: wanted }, drawing: { angle: wanted } };
  }
}

function readoutOf(kind: GestureKind, { box, angle, insets }: Omit<BoxDrawing, 'readout'>): string[] {
  const round = (value: number) => String(Math.round(value) || 0);
  if (kind === 'turn') return [`Angle ${round(angle)}°`];
  if (kind === 'size') return [`W ${round(box.width)}`, `H ${round(box.height)}`];
  if (kind === 'move') return [`X ${round(box.x)}`, `Y ${round(box.y)}`];
  return Object.entries(insets ?? {}).flatMap(([side, cut]) =>
    cut >= 0.5 ? [`${side[0]!.toUpperCase()}${side.slice(1)} ${round(cut)}`] : [],
  );
}
