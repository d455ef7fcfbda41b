/*
 * Draws the points of one lane as a line over its owner's time and turns presses, drags and menu
 * choices into new lists of points. A press on a point or near the line starts a drag, one on the
 * background draws a box whose bounds go to the studio store as the selection. While a drag lasts,
 * its points go to the draft and to the owner to be tried out; letting go writes them, and a drag
 * that is not kept is dropped. The sums on points and ranges are left to the envelope functions,
 * which are given plain lists and places.
 */
import type { LanePoint } from '@vantora/core/lanes/automation.ts';
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { useRef, useState, type MouseEvent, type PointerEvent } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilmState } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import type { EnvelopeLane as Lane } from '../../studio/tracks/clipLanes.ts';
import { scaleNow } from '../view/timelineGeometry.ts';
import {
  addPoint,
  bendSegment,
  dragPoints,
  drawShape,
  envelopePath,
  pointAt,
  seenRange,
  segmentAt,
  segmentPath,
  shareOf,
  simplify,
  type EnvelopePoint,
  type EnvelopeShape,
} from './envelope.ts';
import type { LaneOwner } from './laneOwner.ts';

/** Pixels from the line at which it is taken hold of. */
const REACH = 7;
const SHAPES: Record<EnvelopeShape, string> = {
  'ramp-up': 'Ramp up',
  'ramp-down': 'Ramp down',
  swell: 'Swell',
  dip: 'Dip',
};
const HELP_UNCHOSEN = 'Drag a box to select points, which also selects this clip; then double-click to add a point';
const HELP =
  'Double-click to add a point, drag to shape, double-click a point to type a value, right-click or Shift+click to remove it. Drag a line segment to move both endpoints. Drag the background to draw a box around points, then Delete to remove them or drag one to move them all. Alt-drag the line to curve it. Shift locks an axis mid-drag; Alt ignores the grid.';

/** How a value of a sound, or of a group of them, runs over its time. What the hand does is heard at once and written when it lets go. */
export function EnvelopeLane({ owner, lane }: { owner: LaneOwner; lane: Lane }) {
  const refused = useFilmState((state) => state.locks.refused);
  const box = useRef<HTMLDivElement>(null);
  // Shown in place of the lane's own points during a drag and until a write has settled. Undefined
  // lets the lane's points through again.
  const [draft, setDraft] = useState<readonly LanePoint[]>();
  // The index of the point at which the line segment under the pointer begins.
  const [near, setNear] = useState<number | null>(null);
  const [typing, setTyping] = useState<number | null>(null);
  const [hint, setHint] = useState<{ at: EnvelopePoint; words: string } | null>(null);
  // The store holds one selection, so both the owner and the lane must match, or a box drawn
  // elsewhere would show here too.
  const selection = useStudio(({ automationSelection: chosen }) =>
    chosen?.elementKey === owner.key && chosen.target === lane.id ? chosen : null,
  );
  const points = draft ?? lane.points;
  // Worked out from the points that are shown, the draft included. A drag goes on with the range
  // of the render in which it began, because its callbacks close over that one.
  const range = seenRange(lane.id, lane.range, points);
  const { duration } = owner;
  // An owner whose key is no clip's is never unchosen, and so gets the full help.
  const isUnchosen = useStudio(
    ({ elements, selectedElementIds }) =>
      !selectedElementIds.has(owner.key) && elements.some((clip) => keyOf(clip) === owner.key),
  );
  // Why nothing can be changed here, in words. A refusal for the whole film comes before the
  // owner's own lock.
  const fixed = refused ?? (owner.isLocked ? `“${owner.label}” is locked.` : null);
  const isFixed = fixed !== null;
  // The edges count as inside. This relies on `t0` and `v0` being the smaller ones, which
  // `drawBox` sees to.
  const isChosen = ({ t, v }: EnvelopePoint) =>
    selection !== null && t >= selection.t0 && t <= selection.t1 && v >= selection.v0 && v <= selection.v1;

  // Measures anew at each call, so a place is right even if the lane has scrolled or been zoomed
  // since the press.
  const placeOf = ({ clientX, clientY }: Pick<PointerEvent, 'clientX' | 'clientY'>): EnvelopePoint => {
    const { left, top, width, height } = box.current!.getBoundingClientRect();
    return pointAt({ x: (clientX - left) / width, y: (clientY - top) / height }, range, duration);
  };
  const show = (next: readonly LanePoint[]) => {
    setDraft(next);
    owner.show(lane.id, next);
  };
  // The draft goes up first, so the line does not jump back to the old points while the write is
  // under way. It is cleared on failure as well, and then the lane's own points show.
  const write = (next: readonly LanePoint[]) => {
    setDraft(next);
    void owner.write(lane.id, next, `${lane.name} of ${owner.label}`).finally(() => setDraft(undefined));
  };
  const drop = () => {
    owner.drop();
    setDraft(undefined);
  };

  /** Moves points with the hand, or bends the way that leaves the first of them. */
  function drag(press: PointerEvent<HTMLElement>, moving: readonly number[], anchor: EnvelopePoint) {
    // Each move starts again from the points at the press, so snapping and limits do not add up
    // over a drag.
    const before = lane.points;
    // Alt has to be down at the press to bend. Pressed later, it only frees the drag from the
    // grid.
    const bends = press.altKey && moving.length === 2;
    const snapTimes = owner.snapTimes();
    let next: readonly LanePoint[] = before;
    let axis: 'time' | 'value' | undefined;
    followPointer(press, {
      onMove({ x, y }, event) {
        // Keeps the small shake of a click or double-click from counting as a drag: `next` is
        // still `before`, and nothing is written.
        if (Math.hypot(x, y) < 2) return;
        // The longer way decides: 10 pixels across and 4 down give 'value' to hold. Once set it
        // stays for the drag, even if Shift is let go and pressed again. With both keys down,
        // Shift wins over Alt.
        if (event.shiftKey) axis ??= Math.abs(x) >= Math.abs(y) ? 'value' : 'time';
        const hold = event.shiftKey ? axis : event.altKey ? 'free' : undefined;
        const to = placeOf(event);
        // Bending goes by the height alone: 20 pixels up pass 0.5.
        next = bends
          ? bendSegment(before, moving[0]!, -y / 40)
          : dragPoints({
              points: before,
              moving,
              anchor,
              to,
              range,
              duration,
              snapTimes,
              pixelsPerSecond: scaleNow(),
              hold,
            });
        // Read from the result, so the hint tells where the point has landed and not where the
        // pointer is. This counts on the points keeping their indexes during a drag. Two or more
        // show how far they went in time, such as "3 points +0.25s"; one shows its value.
        const at = next[moving[0]!]!;
        const by = at.t - before[moving[0]!]!.t;
        if (!bends)
          setHint({
            at,
            words:
              moving.length > 1
                ? `${moving.length} points ${by >= 0 ? '+' : ''}${by.toFixed(2)}s`
                : valueWords(lane, at.v),
          });
        show(next);
      },
      // Without a move nothing was shown to the owner, so there is nothing to write or to drop.
      onEnd(kept) {
        setHint(null);
        if (next === before) return;
        if (kept) write(next);
        else drop();
      },
    });
  }

  /** Draws a box: the points in it are chosen together. */
  function drawBox(press: PointerEvent<HTMLElement>) {
    const from = placeOf(press);
    const { elements, select, setAutomationSelection } = useStudio.getState();
    // An owner that is not among the clips cannot be selected as one, so the selection of clips is
    // then left alone.
    if (elements.some((clip) => keyOf(clip) === owner.key)) select([owner.key]);
    let isDrawn = false;
    followPointer(press, {
      onMove({ x, y }, event) {
        // Once past 3 pixels the box stays drawn, even if the pointer comes back to where it
        // began.
        isDrawn ||= Math.max(Math.abs(x), Math.abs(y)) > 3;
        const to = placeOf(event);
        // Smallest first, so that a box drawn to the left or upwards has its bounds in order too.
        if (isDrawn)
          setAutomationSelection({
            elementKey: owner.key,
            target: lane.id,
            t0: Math.min(from.t, to.t),
            t1: Math.max(from.t, to.t),
            v0: Math.min(from.v, to.v),
            v1: Math.max(from.v, to.v),
          });
      },
      // A mere click on the background takes the selection away.
      onEnd: () => !isDrawn && setAutomationSelection(null),
    });
  }

  // The reach is passed as a share of the height: 7 of 52 pixels is about 0.13. 52 also stands in
  // while the lane has no height to measure.
  const lineAt = (event: Pick<PointerEvent, 'clientX' | 'clientY'>) =>
    segmentAt(points, placeOf(event), range, REACH / (box.current?.clientHeight || 52));

  function press(event: PointerEvent<HTMLElement>) {
    // A press that is not taken goes on to what lies around the lane.
    if (event.button !== 0 || isFixed) return;
    event.stopPropagation();
    // Compared with null below, because 0 is the first segment.
    const line = lineAt(event);
    if (line === null) drawBox(event);
    else drag(event, [line, line + 1], placeOf(event));
  }

  function pressPoint(event: PointerEvent<HTMLElement>, at: number) {
    if (event.button !== 0 || isFixed) return;
    // Without this the press would go on to the surface, which would start a second drag or a box.
    event.stopPropagation();
    if (event.shiftKey) return write(points.toSpliced(at, 1));
    // A chosen point takes the other chosen ones along, while one outside the box moves alone.
    // With 1, 2 and 4 chosen, a press on 2 moves [1, 2, 4]. The indexes are settled here, so
    // points that leave the box during the drag still move.
    const together = isChosen(points[at]!) ? points.flatMap((point, place) => (isChosen(point) ? place : [])) : [at];
    drag(event, together, points[at]!);
  }

  const percent = (share: number) => `${share * 100}%`;
  // The time that a shape from the menu fills: that of the box if there is one, else the whole
  // length.
  const span = selection ? { from: selection.t0, to: selection.t1 } : { from: 0, to: duration };
  const surface = (
    <div
      ref={box}
      data-automation-lane={lane.id}
      title={isFixed ? undefined : isUnchosen ? HELP_UNCHOSEN : HELP}
      className="group/envelope absolute inset-y-0 overflow-hidden bg-clip-sound/45 text-clip-sound-ink touch-none"
      style={{ left: `calc(var(--pps) * ${owner.start} * 1px)`, width: `calc(var(--pps) * ${duration} * 1px)` }}
      // The clips' own menu lies around it.
      onContextMenu={(event) => event.stopPropagation()}
      onPointerDown={press}
      onPointerMove={(event) => !event.buttons && setNear(isFixed ? null : lineAt(event))}
      onPointerLeave={() => setNear(null)}
      onDoubleClick={(event: MouseEvent<HTMLElement>) => {
        event.stopPropagation();
        // A double-click on a point comes through here as well. It opens the value field and must
        // not add another point in the same place.
        if (!isFixed && (event.target as Element).closest('[data-automation-point]') === null)
          write(addPoint(points, placeOf(event)));
      }}
    >
      <div className="absolute inset-x-0 inset-y-1.5">
        <svg viewBox="0 0 1 1" preserveAspectRatio="none" className="size-full overflow-visible fill-none">
          <path
            data-automation-envelope
            d={envelopePath(points, range, duration)}
            className="stroke-current data-unset:opacity-35"
            data-unset={points.length === 0 ? '' : undefined}
            strokeWidth={1.5}
            vectorEffect="non-scaling-stroke"
          />
          {near !== null && points[near + 1] && (
            <path
              data-automation-segment-active={near}
              d={segmentPath(points, near, range, duration)}
              className="stroke-current"
              strokeWidth={3}
              strokeLinecap="round"
              vectorEffect="non-scaling-stroke"
            />
          )}
        </svg>
        {selection && (
          <i
            className="pointer-events-none absolute rounded-[3px] border border-ink-3 bg-hover"
            style={{
              left: percent(selection.t0 / duration),
              width: percent((selection.t1 - selection.t0) / duration),
              bottom: percent(shareOf(selection.v0, range)),
              top: percent(1 - shareOf(selection.v1, range)),
            }}
          />
        )}
        {isFixed && !selection && (
          <span
            data-automation-readonly-note
            className="pointer-events-none absolute -top-1 left-1.5 z-2 hidden max-w-[max(120px,100%-12px)] truncate text-micro text-ink group-hover/envelope:block"
          >
            {fixed}
          </span>
        )}
        {points.map((point, at) => (
          <i
            key={at}
            data-automation-point={at}
            className="absolute size-[9px] -translate-1/2 rounded-full bg-sunk inset-ring-[1.5px] inset-ring-current hover:bg-current data-chosen:bg-current"
            data-chosen={isChosen(point) ? '' : undefined}
            style={{ left: percent(point.t / duration), top: percent(1 - shareOf(point.v, range)) }}
            onPointerDown={(event) => pressPoint(event, at)}
            onDoubleClick={() => !isFixed && setTyping(at)}
            onContextMenu={(event) => {
              // Keeps the browser's menu away, and the lane's own too, since the surface is what
              // opens that one. This holds for a locked lane as well, where nothing is removed.
              event.preventDefault();
              event.stopPropagation();
              if (!isFixed) write(points.toSpliced(at, 1));
            }}
          />
        ))}
        {hint && (
          <span
            className="figures pointer-events-none absolute z-2 -translate-x-1/2 text-micro whitespace-nowrap text-ink data-high:translate-y-2"
            // Above the point, and below it where it stands at the top.
            data-high={shareOf(hint.at.v, range) > 0.6 ? '' : undefined}
            style={{
              left: `clamp(28px, ${percent(hint.at.t / duration)}, 100% - 28px)`,
              top: `calc(${percent(1 - shareOf(hint.at.v, range))}${shareOf(hint.at.v, range) > 0.6 ? '' : ' - 20px'})`,
            }}
          >
            {hint.words}
          </span>
        )}
        {typing !== null && points[typing] && (
          <ValueField
            point={points[typing]}
            lane={lane}
            left={percent(points[typing].t / duration)}
            onEnd={(value) => {
              setTyping(null);
              // The point keeps its time and whatever else it carries; its value alone is
              // replaced.
              if (value !== null) write(points.with(typing, { ...points[typing]!, v: value }));
            }}
          />
        )}
      </div>
    </div>
  );
  return (
    <ContextMenu aria-label={lane.name} trigger={surface}>
      {Object.entries(SHAPES).map(([shape, label]) => (
        <MenuItem
          key={shape}
          disabled={isFixed}
          onClick={() => write(drawShape(points, shape as EnvelopeShape, span, range))}
        >
          {label}
        </MenuItem>
      ))}
      <MenuSeparator />
      <MenuItem disabled={isFixed || points.length < 3} onClick={() => write(simplify(points, range))}>
        Simplify
      </MenuItem>
      <MenuItem tone="danger" disabled={isFixed || points.length === 0} onClick={() => write([])}>
        Remove all points
      </MenuItem>
    </ContextMenu>
  );
}

/** A level as a percentage, all else in its own unit. */
const valueWords = ({ id, range }: Lane, value: number) =>
  id === 'volume'
    ? `${Math.round(value * 100)}%`
    : `${Math.round(value * 100) / 100}${range.unit ? ` ${range.unit}` : ''}`;

interface ValueFieldProps {
  point: LanePoint;
  lane: Lane;
  left: string;
  /** Null: nothing was typed that the lane could hold. */
  onEnd: (value: number | null) => void;
}

/** A level is typed as a percentage, all else in its own unit. */
function ValueField({ point, lane, left, onEnd }: ValueFieldProps) {
  // A level of 0.8 is shown as 80, and a typed 80 is divided back to 0.8.
  const unit = lane.id === 'volume' ? 100 : 1;
  // A ref and not a state, because the blur can come before another render and must already find
  // it set.
  const ended = useRef(false);
  const end = (text: string | null) => {
    // Leaving with Escape or Enter takes the field away, which leaves it once more.
    if (ended.current) return;
    // Set before `onEnd`, which takes the field away and may so bring on the blur.
    ended.current = true;
    // A comma counts as the decimal point, so "0,5" is 0.5, and a unit typed behind the number is
    // passed over. Escape gives NaN, as does text that does not begin with a number, and both end
    // as null.
    const typed = text === null ? Number.NaN : Number.parseFloat(text.replace(',', '.')) / unit;
    const { min, max } = lane.range;
    // A number out of range is moved to the nearest end and not refused: for a level that ends at
    // 1, a typed 150 becomes 1.5 and then 1.
    onEnd(Number.isFinite(typed) ? Math.min(max, Math.max(min, typed)) : null);
  };
  return (
    <input
      autoFocus
      aria-label={`${lane.name} value`}
      defaultValue={String(Math.round(point.v * unit * 100) / 100)}
      className="figures absolute top-0 z-2 h-5 w-11 -translate-x-1/2 rounded-[3px] bg-field px-1 text-micro text-ink outline-1 outline-ink"
      style={{ left }}
      onPointerDown={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        // Keeps what is typed from key handlers further up, where the same keys could mean
        // something else.
        event.stopPropagation();
        if (event.key === 'Enter') end(event.currentTarget.value);
        if (event.key === 'Escape') end(null);
      }}
      onBlur={(event) => end(event.currentTarget.value)}
    />
  );
}
