/*
 * Plays hangs of different lengths to the watcher and compares the lines it logs. A plain emitter
 * stands for the window, and seconds pass by a faked interval, so two minutes take no real time.
 */
import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchHangs, type HangWatchParts } from './hangReports.ts';

// Only the interval is faked; turn() needs the real setImmediate.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] }));
afterEach(() => void vi.useRealTimers());

const turn = () => new Promise((settle) => setImmediate(settle));

// Counting starts at 5, the ticks already waited. So 4 seconds give 9; 28 reach 30 after 25 and
// leave 3 for the new count; 118 reach 120 after 115 and again leave 3.
test.each([
  { why: 'a late answer', seconds: 4, told: ['slow 9'] },
  { why: 'no answer for long: counting begins anew', seconds: 28, told: ['hung 30', 'slow 3'] },
  { why: 'an agent at work excuses it for a while', seconds: 118, busy: true, told: ['hung 120', 'slow 3'] },
  { why: 'a window that nobody looks at', seconds: 40, window: { focused: false }, told: [] },
  { why: 'a covered window on an idle computer', seconds: 40, window: { visible: false }, told: [] },
])('$why', async ({ seconds, busy = false, window: state, told }) => {
  const window = Object.assign(new EventEmitter(), { focused: true, visible: true });
  const lines: string[] = [];
  let cpuSeconds = 0;
  watchHangs({
    window: window as unknown as HangWatchParts['window'],
    // A page that spins is not starved, however little memory this computer has left.
    windows: { processes: async () => [{ pid: 1, type: 'renderer', cpuSeconds: (cpuSeconds += 1000) }] },
    desktop: { idleMs: async () => 600_000, onWake: () => () => {} },
    shownProject: () => undefined,
    hiddenPages: () => [],
    isOpening: () => false,
    isAgentBusy: () => busy,
    powerSource: async () => '',
    // Shortens a line to, say, “hung 30”. The pattern needs unanswered_s to be the first of the
    // logged facts.
    log: (line) => lines.push(line.replace(/^.*workspace_(\w+) \{"unanswered_s":(\d+).*$/, '$1 $2')),
  });
  Object.assign(window, state);
  window.emit('hung');
  for (let second = 0; second < seconds; second++) {
    vi.advanceTimersByTime(1000);
    // A tick awaits readings before it decides, so each second must settle before the next begins.
    await turn();
  }
  window.emit('answering');
  await turn();
  // No timer may be left once the window has answered.
  expect([lines, vi.getTimerCount()]).toEqual([told, 0]);
});
