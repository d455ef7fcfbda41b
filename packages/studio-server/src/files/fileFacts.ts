import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { Stats } from 'node:fs';

export interface FileFacts {
  path: ProjectPath;
  size: number;
  modifiedAtMs: number;
  /** Changes with every write to the file; 0 where it might not. A number, since projects can have very many files. */
  key: number;
}

/**
 * Disks keep time in ticks. A file that was written a moment ago can be written again within the same tick, so its facts
 * prove nothing yet.
 */
const tickMs = 50;
const coarseTickMs = 2500;

/** Larger files are kept by a second name rather than a copy. */
export const footageBytes = 128 * 1024 * 1024;

export function factsOf(path: ProjectPath, { size, mtimeMs, ctimeMs, ino }: Stats): FileFacts {
  const keepsFractions = mtimeMs % 1000 !== 0;
  const isSettled = Date.now() - mtimeMs > (keepsFractions ? tickMs : coarseTickMs);
  // A second name changes the time of the file's record, and would have all footage read again.
  const recordMs = size > footageBytes ? 0 : ctimeMs;
  return {
    path,
    size,
    modifiedAtMs: Math.floor(mtimeMs),
    key: isSettled ? mixed(size, mtimeMs, recordMs, ino) : 0,
  };
}

const numbers = new Float64Array(4);
const halves = new Uint32Array(numbers.buffer);

/** One number for four, of 53 bits and never 0: two that differ give the same once in 9,000,000,000,000,000 times. */
function mixed(...values: [number, number, number, number]): number {
  numbers.set(values);
  let [high, low] = [0xdeadbeef, 0x41c6ce57];
  for (const half of halves) {
    high = Math.imul(high ^ half, 2654435761);
    low = Math.imul(low ^ half, 1597334677);
    high ^= low >>> 15;
    low ^= high >>> 13;
  }
  high = Math.imul(high ^ (high >>> 16), 2246822507) ^ Math.imul(low ^ (low >>> 13), 3266489909);
  low = Math.imul(low ^ (low >>> 16), 2246822507) ^ Math.imul(high ^ (high >>> 13), 3266489909);
  return 4294967296 * (2097151 & low) + (high >>> 0) + 1;
}
