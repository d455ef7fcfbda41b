/*
 * Turns the facts of a timed clip into a single line of name=value pairs, followed by its
 * automation curves. Numbers are shortened on the way, and facts without a value are left out.
 */
import type { Lane } from '../lanes/automation.ts';

export interface TimedElementSummary {
  kind: string;
  id: string;
  src?: string | null;
  start: number;
  duration: number;
  end: number;
  trackIndex: number;
  volume?: number | null;
  playbackRate?: number | null;
  audioGroup?: string | null;
  role?: string | null;
  sourceFile?: string | null;
  lanes?: readonly Lane[];
}

/**
 * Going back to a number drops trailing zeros: 2.5 gives 2.5, not 2.500.
 */
const short = (value: number) => Number(value.toFixed(3));

/** One clip as a line of a list for an agent. */
export function describeTimedElement({ kind, id, lanes = [], ...clip }: TimedElementSummary): string {
  const {
    src,
    start,
    duration,
    end,
    trackIndex: track,
    volume,
    playbackRate: rate,
    audioGroup: group,
    role,
    sourceFile: file,
  } = clip;
  // The order of this literal is the order in the line. A value of 0 stays, as only null,
  // undefined and empty strings are skipped.
  const facts = Object.entries({ src, start, duration, end, track, volume, rate, group, role, file }).flatMap(
    ([name, value]) =>
      value == null || value === '' ? [] : `${name}=${typeof value === 'number' ? short(value) : value}`,
  );
  // Points are written as time:value, such as volume-lane=[0:1, 2.5:0].
  const curves = lanes.map(
    ({ target, points }) => `${target}-lane=[${points.map(({ t, v }) => `${short(t)}:${short(v)}`).join(', ')}]`,
  );
  return ['-', kind, JSON.stringify(id), ...facts, ...curves].join(' ');
}
