import { basename } from 'node:path';

import { track } from '../reports/track.ts';

const slowMs = 250;
const known = new Set(['ffmpeg', 'ffprobe', 'cmd', 'powershell', 'git', 'ps', 'tasklist', 'taskkill', 'vantora']);
const started = new Set<string>();

/** Starting a program holds up everything else in this process; virus scanners can make that long. */
export function noteSlowStart(program: string, blockedMs: number): void {
  const name = basename(program)
    .toLowerCase()
    .replace(/\.(exe|cmd|bat)$/, '');
  const exe = known.has(name) ? name : 'other';
  const cold = !started.has(exe);
  started.add(exe);
  if (blockedMs >= slowMs)
    track('desktop_spawn_slow', { call: 'spawn', exe, blocked_ms: Math.round(blockedMs), cold, sync: false });
}
