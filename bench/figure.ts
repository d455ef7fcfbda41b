import type { Workbench } from './workbench.ts';

/** One line of the table. */
export interface Figure {
  /** What a person feels. */
  what: string;
  unit: 'ms' | 'MB' | 'frames/s' | 'calls/s';
  /** What it should be on a quiet machine; left out where only the ratio counts. */
  goal?: number;
  value: number;
  /** The least that this machine needs for it right now, measured beside it. */
  reference: number;
  /** What the reference is: "an empty window". */
  beside: string;
}

/** What a file in `rows` exports as `measure`. */
export type Measure = (bench: Workbench) => Promise<Figure[]>;

/** The middle one: a pause of the machine in one of the tries does not count. */
export const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!;

/** Milliseconds that the work takes, the middle of several tries. */
export async function timed(tries: number, work: (turn: number) => unknown): Promise<number> {
  const times: number[] = [];
  for (let turn = 0; turn < tries; turn += 1) {
    const began = performance.now();
    await work(turn);
    times.push(performance.now() - began);
  }
  return median(times);
}
