import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';

/** Decibels below the loudest that can be played. */
const FLOOR_DB = -60;
/** Exports are held below this. */
export const CEILING_DB = -1;
const FALL_DB_A_SECOND = 24;
const PEAK_HELD_SECONDS = 1.2;

export interface Meter {
  levelDb: number;
  peakDb: number;
  heldSeconds: number;
}

export const meterAtRest: Meter = { levelDb: FLOOR_DB, peakDb: FLOOR_DB, heldSeconds: 0 };
export const decibelsOf = (gain: number): number => Math.max(FLOOR_DB, 20 * Math.log10(gain));
/** 0 to 1 of the bar's height. */
export const heightOf = (decibels: number): number => Math.min(1, 1 - decibels / FLOOR_DB);

/** A meter rises at once and falls slowly; its peak stays a moment before it follows. */
export function stepMeter({ levelDb, peakDb, heldSeconds }: Meter, heardDb: number, seconds: number): Meter {
  const fallen = (from: number) => Math.max(heardDb, from - FALL_DB_A_SECOND * seconds);
  if (heardDb >= peakDb) return { levelDb: heardDb, peakDb: heardDb, heldSeconds: 0 };
  const held = heldSeconds + seconds;
  return { levelDb: fallen(levelDb), peakDb: held > PEAK_HELD_SECONDS ? fallen(peakDb) : peakDb, heldSeconds: held };
}

/** The film's groups of sounds, in the order of their first clips. */
export function audioGroupsOf(clips: readonly TimelineElement[]) {
  const groups = new Map<string, { id: string; label: string; volume: number }>();
  for (const { audioGroup: id, audioGroupLabel, audioGroupVolume = 1 } of clips) {
    if (id && !groups.has(id)) groups.set(id, { id, label: audioGroupLabel ?? id, volume: audioGroupVolume });
  }
  return [...groups.values()];
}
