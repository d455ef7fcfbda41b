import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { boundsOf, isInLoop } from '../../comments/pen/strokeShape.ts';
import { selectorOf } from '../../composer/staged/chosenThing.ts';
import type { TrackLayout } from '../../studio/tracks/rowGeometry.ts';

/** A line over the timeline: when it is, and how far down from the first row, in pixels. */
export type TimelineStroke = NonNullable<EditRow['stroke']>['points'];

/** The clips that a line goes over; of a loop, those that it was drawn around. */
function clipsUnder(stroke: TimelineStroke, isLoop: boolean, { rows, geometry }: TrackLayout): TimelineElement[] {
  const points = stroke.map(({ t, y }): Points[number] => [t, y]);
  return rows.flatMap(({ clips, index }) => {
    const [top, height] = [geometry.getRowTop(index), geometry.getRowHeight(index)];
    return clips.filter(({ duration, start }) => {
      if (isLoop) return isInLoop({ x: start + duration / 2, y: top + height / 2 }, points);
      return stroke.some(({ t, y }) => t >= start && t <= start + duration && y >= top && y <= top + height);
    });
  });
}

/** Pixels from the first row. */
const boundsOfRows = ({ geometry, rows }: TrackLayout) =>
  rows.map(({ authored, index }) => {
    const top = geometry.getRowTop(index);
    return { track: authored, top, bottom: top + geometry.getRowHeight(index) };
  });

/** A line stays on the rows over which it was drawn, however high and wherever these are now. */
export function strokeOnRows({ points, rows }: NonNullable<EditRow['stroke']>, layout: TrackLayout): TimelineStroke {
  const then = rows as ReturnType<typeof boundsOfRows>;
  // Pictures and sounds may share a number.
  const nowOf = (row: (typeof then)[number]) => {
    const isSame = ({ track }: typeof row) => track === row.track;
    return boundsOfRows(layout).filter(isSame)[then.filter(isSame).indexOf(row)];
  };
  const pairs = then.map((row) => ({ row, now: nowOf(row) ?? row }));
  return points.map(({ t, y }) => {
    const { now, row } = pairs.findLast((pair) => pair.row.top <= y) ?? pairs[0] ?? {};
    if (!now || !row) return { t, y };
    const share = (y - row.top) / (row.bottom - row.top || 1);
    const isOn = share >= 0 && share <= 1;
    return {
      t,
      y: isOn
        ? now.top + share * (now.bottom - now.top)
        : share < 0
          ? now.top + y - row.top
          : now.bottom + y - row.bottom,
    };
  });
}

/** What was drawn over the timeline, as a line of the next request. */
export function rowOfStroke(points: TimelineStroke, isLoop: boolean, layout: TrackLayout, film: Seconds): EditRow {
  const { x, width } = boundsOf(points.map(({ t, y }) => [t, y]));
  const range = { start: Math.min(x, film), end: Math.min(x + width, film) };
  const around = clipsUnder(points, isLoop, layout);
  // A loop may be drawn around a part of a long clip.
  const clips = around.length > 0 ? around : clipsUnder(points, false, layout);
  const items = clips.flatMap((clip) => {
    const selector = selectorOf({ ...clip, id: clip.domId });
    return selector ? { selector, label: clip.label } : [];
  });
  const [only] = items;
  const target: RequestTarget =
    items.length > 1
      ? { kind: 'elements', items, time: range.start }
      : only
        ? { kind: 'element', ...only, start: clips[0]!.start }
        : { kind: 'range', ...range };
  return {
    id: crypto.randomUUID(),
    label: items.map(({ label }) => label).join(', ') || `${filmTime(range.start)} to ${filmTime(range.end)}`,
    instruction: '',
    target,
    stroke: { points, rows: boundsOfRows(layout) },
    wordless: true,
  };
}
