/*
 * Pins down which cause of a lock wins and what stays open, one row per case.
 */
import { expect, test } from 'vitest';
import { runLockState } from './runLocks.ts';

test.each([
  {
    why: 'a run that writes locks edits, not panels',
    runWrote: true,
    locks: { timelineLocked: true, writeLocked: false, runEditing: true, lockReason: 'own' },
  },
  {
    why: 'another app locks all',
    outside: true,
    runWrote: true,
    locks: { writeLocked: true, runEditing: false, lockReason: 'outside' },
  },
  {
    why: 'a folder that is gone says so first',
    outside: true,
    gone: true,
    locks: { writeLocked: true, lockReason: 'gone' },
  },
  { why: 'nobody at work: all is open', locks: { timelineLocked: false, refused: null } },
])('$why', ({ why: _why, locks, outside = false, runWrote = false, ...more }) => {
  // Only the fields that a row names are compared, so the others may change unnoticed. Without
  // `gone`, the default false applies.
  expect(runLockState({ outside, runWrote, ...more })).toMatchObject(locks);
});
