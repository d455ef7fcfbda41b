import { basename } from 'node:path';

import { inSource } from '../reports/inSource.ts';
import { track } from '../reports/track.ts';

const slowMs = 250;
const mostReports = 20;
const mostSeen = 500;
/** Reports may name these; any other is "other". */
const known = [
  'ffmpeg',
  'ffprobe',
  'cmd',
  'powershell',
  'git',
  'ps',
  'tasklist',
  'taskkill',
  'vantora',
  'node',
  'chromium',
];
const seen = new Set<string>();
let reports = 0;

/** Starting a program holds up everything else in its thread; virus scanners can make that long. */
export function timedStart<Started>(call: 'spawn' | 'fork', program: string, start: () => Started): Started {
  const began = performance.now();
  try {
    return start();
  } finally {
    const blockedMs = Math.round(performance.now() - began);
    const cold = !seen.has(program);
    if (seen.size < mostSeen) seen.add(program);
    if (blockedMs >= slowMs && reports++ < mostReports) {
      const name = basename(program.toLowerCase()).replace(/\.(exe|cmd|bat)$/, '');
      const exe = known.includes(name) ? name : 'other';
      void callerOfStart().then((caller) =>
        track('desktop_spawn_slow', { call, exe, caller, blocked_ms: blockedMs, cold, sync: false }),
      );
    }
  }
}

/** File, line and column of the nearest call from outside this folder. */
async function callerOfStart(): Promise<string> {
  const frames = (await inSource(new Error('here').stack ?? '')).split('\n').slice(1);
  const outside = frames.find((frame) => !/[/\\]system[/\\]src[/\\]process[/\\]/.test(frame));
  return /[^/\\(]+:\d+:\d+/.exec(outside ?? '')?.[0] ?? 'unknown';
}
