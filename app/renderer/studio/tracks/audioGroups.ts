import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { keyOf } from '../clipKey.ts';
import type { TrackRow } from './trackRows.ts';

/** Rows whose sounds pass through one fader. A head stands above the first of them. */
export interface TrackGroup {
  id: string;
  label: string;
  /** Their indexes, from the top. */
  rows: number[];
  clips: TimelineElement[];
  /** Gain. */
  volume: number;
  hidden: boolean;
  fxChain?: string;
  automation?: string;
  carve?: string;
}

/** A row belongs to the group of its first clip that has one; what is said of a group is taken from the first that names it. */
export function groupsOf(rows: readonly TrackRow[]): TrackGroup[] {
  const groups = new Map<string, TrackGroup>();
  for (const { index, group: id, clips } of rows) {
    if (id === undefined) continue;
    const known = groups.get(id);
    if (known) {
      known.rows.push(index);
      known.clips.push(...clips);
      continue;
    }
    const first = clips.find(({ audioGroup }) => audioGroup === id)!;
    groups.set(id, {
      id,
      label: first.audioGroupLabel ?? id,
      rows: [index],
      clips: [...clips],
      volume: first.audioGroupVolume ?? 1,
      hidden: first.audioGroupHidden ?? false,
      ...(first.audioGroupFxChain !== undefined && { fxChain: first.audioGroupFxChain }),
      ...(first.audioGroupAutomation !== undefined && { automation: first.audioGroupAutomation }),
      ...(first.audioGroupCarve !== undefined && { carve: first.audioGroupCarve }),
    });
  }
  return [...groups.values()];
}

/** The group whose clips are chosen, all of them and no other. */
export function chosenGroup(rows: readonly TrackRow[], keys: ReadonlySet<string>): TrackGroup | undefined {
  if (keys.size < 2) return undefined;
  return groupsOf(rows).find(({ clips }) => clips.length === keys.size && clips.every((clip) => keys.has(keyOf(clip))));
}

/** Whether the place above a row lies between a group's head and its last row: no new row opens there. */
export function isInsideGroup(place: number, rows: readonly TrackRow[]): boolean {
  const above = new Set(rows.slice(0, place).flatMap(({ group }) => group ?? []));
  return rows.slice(place).some(({ group }) => group !== undefined && above.has(group));
}
