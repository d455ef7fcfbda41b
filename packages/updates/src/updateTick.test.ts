/*
 * Takes the tick through two turns of a clock that the test moves itself, and compares which call
 * each turn made to the updater with the case's `does`. The updater here only notes the name of
 * the call, so nothing is fetched or installed.
 */
import type { UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { expect, test } from 'vitest';
import { createUpdateTick, updateTickMs } from './updateTick.ts';

const ready: UpdateStatus = { state: 'available', phase: 'ready', version: 'b2' };
/**
 * It has no `retry`, so the tick takes the last look for none and looks again at each turn. Two
 * turns are 30 minutes, far from the four hours after which it looks anyway.
 */
const offline: UpdateStatus = { state: 'error', reason: 'No connection.', code: 'feed', unasked: true };

/** What the app does at each turn of the clock. */
test.each<{ why: string; status?: UpdateStatus; away?: number; busy?: true; alone?: false; does: string[] }>([
  { why: 'somebody works with the app', does: ['fetch', 'fetch'] },
  { why: 'they have just turned to another program', away: 60_000, does: ['fetch', 'fetch'] },
  { why: 'they are away', away: updateTickMs, does: ['install', 'install'] },
  { why: 'something still goes on', away: updateTickMs, busy: true, does: ['', ''] },
  { why: 'the install asks for a password', away: updateTickMs, alone: false, does: ['fetch', 'fetch'] },
  {
    why: 'it would be an older build',
    status: { ...ready, rollback: {} },
    away: updateTickMs,
    does: ['fetch', 'fetch'],
  },
  { why: 'the last look came to nothing', status: offline, does: ['look', 'look'] },
])('an offered update while $why', ({ alone = true, away = 0, busy = false, does, status = ready }) => {
  let [time, did] = [0, ''];
  const tick = createUpdateTick({
    updater: {
      status,
      staged: 'waiting',
      check: async () => void (did = 'look'),
      stage: async () => void (did = 'fetch'),
      install: async () => void (did = 'install'),
    },
    installsAlone: () => alone,
    fetchesAhead: () => true,
    awayMs: () => away,
    isBusy: () => busy,
    now: () => time,
  });
  const done = does.map(() => {
    // `did` is emptied before each turn, so '' means that the tick called nothing.
    [time, did] = [time + updateTickMs, ''];
    tick();
    return did;
  });
  expect(done).toEqual(does);
});
