import type { ClipKind } from '@vantora/kit/pieces/clipLook.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { groupsOf, type TrackGroup } from './audioGroups.ts';
import { groupKey, LANE_HEIGHTS, rowLanes, type ClipLane, type RowLane } from './clipLanes.ts';
import { castOf, useCast } from './cast.ts';
import { rowsOf, type TrackRow } from './trackRows.ts';

/** Pixels. */
const rowHeights: Record<ClipKind, number> = {
  video: 50,
  picture: 50,
  text: 26,
  composition: 26,
  caption: 22,
  sound: 32,
};
const GROUPED_HEIGHT = 26;
const CAST_HEIGHT = 32;
export const GROUP_HEAD = 22;
export const ROW_GAP = 3;

interface RowSize {
  /** 0: its group is folded. */
  height: number;
  /** Pixels above it, with the gap, that the head of its group takes. */
  head: number;
  /** Pixels below it that its open lanes take. */
  lanes: number;
}

/** Where rows stand, from the top of the first head or row. Whoever turns a pointer into a row asks here. */
function createRowGeometry(sizes: readonly RowSize[]) {
  const tops: number[] = [];
  let height = 0;
  for (const { height: own, head, lanes } of sizes) {
    tops.push(height + head);
    height += head + (own && own + lanes + ROW_GAP);
  }

  return {
    height,
    getRowTop: (index: number) => tops[index] ?? height,
    /** Where a new row would open above it: above the head of its group. */
    getPlaceTop: (index: number) => (tops[index] ?? height) - (sizes[index]?.head ?? 0),
    getRowHeight: (index: number) => sizes[index]?.height ?? 0,
    /** The first row of the group whose head is there. Its upper edge belongs to the place above it. */
    getGroupFromY(y: number): number | undefined {
      const index = sizes.findIndex(({ head }, row) => head > 0 && y < tops[row]! && y > tops[row]! - head * 0.75);
      return index === -1 ? undefined : index;
    },
    /** The row at a height, with a fraction: half way down row 3 is 3.5. A group's head belongs to the place above it. */
    getRowFromY(y: number): number {
      const seen = sizes.flatMap((size, index) => (size.height > 0 ? [index] : []));
      const [first] = seen;
      if (first === undefined) return 0;
      if (y < tops[first]!) return first + Math.min(0, (y - tops[first]! + sizes[first]!.head) / sizes[first]!.height);
      const index = seen.findLast((one) => tops[one]! <= y)!;
      const next = seen.find((one) => one > index);
      const { height: own, lanes } = sizes[index]!;
      const below = y - tops[index]!;
      if (below > own + lanes + ROW_GAP) return next ?? index + 1;
      // Its lanes belong to a row as its middle does: no new row opens between them.
      return index + (lanes > 0 ? Math.min(0.5, below / own) : below / (own + ROW_GAP));
    },
  };
}

export type RowGeometry = ReturnType<typeof createRowGeometry>;

export interface TrackLayout {
  rows: TrackRow[];
  groups: TrackGroup[];
  /** The open lanes below each row. */
  lanes: RowLane[][];
  geometry: RowGeometry;
}

type OpenLanes = ReadonlyMap<string, readonly ClipLane[]>;

let latest:
  | {
      elements: readonly TimelineElement[];
      folded: ReadonlySet<string>;
      open: OpenLanes;
      faces: object;
      layout: TrackLayout;
    }
  | undefined;

/** The rows of these clips, their groups and places. Views and gestures ask for the same ones many times. */
export function layOutTracks(
  elements: readonly TimelineElement[],
  folded: ReadonlySet<string>,
  open: OpenLanes,
): TrackLayout {
  const { faces } = useCast.getState();
  const isLatest = latest?.elements === elements && latest.folded === folded && latest.open === open;
  if (!latest || !isLatest || latest.faces !== faces) {
    const rows = rowsOf(elements).map((row) => {
      const cast = castOf(row.clips);
      return cast === undefined ? row : { ...row, cast, name: cast };
    });
    const groups = groupsOf(rows);
    const lanes = rows.map(({ clips }) => (open.size > 0 ? rowLanes(clips, open) : []));
    const heads = new Map(groups.map((group) => [group.rows[0], open.get(groupKey(group.id)) ?? []]));
    const headOf = (index: number) => {
      const own = heads.get(index);
      return own ? GROUP_HEAD + ROW_GAP + own.reduce((sum, { kind }) => sum + LANE_HEIGHTS[kind], 0) : 0;
    };
    const sizes = rows.map(({ cast, index, kind, group }) => ({
      height:
        cast !== undefined
          ? CAST_HEIGHT
          : group === undefined
            ? rowHeights[kind]
            : folded.has(group)
              ? 0
              : GROUPED_HEIGHT,
      head: headOf(index),
      lanes: lanes[index]!.reduce((sum, lane) => sum + lane.height, 0),
    }));
    latest = { elements, folded, open, faces, layout: { rows, groups, lanes, geometry: createRowGeometry(sizes) } };
  }
  return latest.layout;
}
