import type { UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { expect, test } from 'vitest';
import { createUpdateTick, updateTickMs } from './updateTick.ts';

/** A turn of the clock: whether the person is at the app, something goes on, and what the app then does. */
test.each<{ why: string; alone: boolean; turns: [at: 'here' | 'away' | 'busy', does: string][] }>([
  {
    why: 'fetched while they work, installed once they have been away',
    alone: true,
    turns: [
      ['busy', ''],
      ['here', 'fetch'],
      ['here', 'fetch'],
      ['away', 'fetch'],
      ['busy', ''],
      ['away', 'fetch'],
      ['away', 'install'],
    ],
  },
  {
    why: 'fetched, and left to them where a password is needed',
    alone: false,
    turns: [
      ['away', 'fetch'],
      ['away', 'fetch'],
    ],
  },
])('an update is $why', ({ alone, turns }) => {
  let [time, at, did] = [0, '', ''];
  const tick = createUpdateTick({
    updater: {
      status: { state: 'available', phase: 'ready', version: 'b2' } satisfies UpdateStatus,
      staged: 'waiting',
      check: async () => {},
      stage: async () => void (did = 'fetch'),
      install: async () => void (did = 'install'),
    },
    installsAlone: () => alone,
    fetchesAhead: () => true,
    isInFront: () => at !== 'away',
    isBusy: () => at === 'busy',
    now: () => time,
  });
  const done = turns.map(([next]) => {
    [time, at, did] = [time + updateTickMs, next, ''];
    tick();
    return [next, did];
  });
  expect(done).toEqual(turns);
});
