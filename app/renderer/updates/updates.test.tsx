/*
 * Tests updates from the desktop's event to the words on the screen: what startAppUpdate answers,
 * what TitleUpdate shows and what nudgeOf says. `updater` puts a fake desktop in place and lets
 * the store follow it; from then on its calls and its `tell` push each status into useUpdates,
 * which the component reads. The store is shared by all the tests and is set back after each.
 */
import type { UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { nudgeOf } from './nudge.ts';
import { followUpdates, startAppUpdate, useUpdates } from './updateStore.ts';
import { TitleUpdate } from './TitleUpdate.tsx';

afterEach(() => {
  cleanup();
  // The store belongs to the module, not to a test: a status left here would spare the next test
  // its check.
  useUpdates.setState({ status: { state: 'idle' }, asked: false });
  vi.unstubAllGlobals();
});

/**
 * The last table counts on this version, as it passes b119 for the one already spoken of.
 */
const ready: UpdateStatus & { state: 'available' } = { state: 'available', phase: 'ready', version: 'b119' };
const coming: UpdateStatus & { state: 'installing' } = {
  state: 'installing',
  version: 'b119',
  phase: 'downloading',
  percent: 42,
  by: 'press',
};
/**
 * Serves twice: its reason is what startAppUpdate answers, and it is among the statuses that the
 * title is silent about.
 */
const failed: UpdateStatus = { state: 'error', reason: 'The disk is full.', code: 'other', unasked: true };

/** A main process whose check finds this. */
function updater(found: UpdateStatus) {
  // Does nothing until followUpdates hands its listener to `onEvent`.
  let tell = (_: UpdateStatus) => {};
  let status: UpdateStatus = { state: 'idle' };
  const calls = {
    status: async () => status,
    // The comma keeps the listener and then answers with a function that stops nothing.
    onEvent: (listener: typeof tell) => ((tell = listener), () => {}),
    check: vi.fn(async () => tell((status = found))),
    install: vi.fn(async () => tell((status = coming))),
    restartNow: vi.fn(async () => {}),
    seen: vi.fn(async () => {}),
  };
  // `update` has an `install`, so canUpdate is true and followUpdates asks for the status too; it
  // also needs `settings.onOpen`.
  vi.stubGlobal('desktop', { update: calls, settings: { onOpen: () => () => {} } });
  // Only after the stub, since followUpdates reads the global `desktop` at once.
  followUpdates();
  // Sets the status and tells it in one go, so that a later `status()` agrees with the event;
  // `act` lets React render before the test reads the page.
  return { ...calls, tell: (next: UpdateStatus) => act(async () => tell((status = next))) };
}

test.each<{ found: UpdateStatus; installs: number; says?: string }>([
  { found: ready, installs: 1 },
  { found: { state: 'up-to-date', current: 'b118' }, installs: 0, says: 'no newer version' },
  { found: { state: 'idle' }, installs: 0, says: 'cannot update itself' },
  { found: failed, installs: 0, says: 'The disk is full.' },
])('who needs a newer version gets it, or hears why not: $found.state', async ({ found, installs, says }) => {
  const { check, install } = updater(found);
  const answer = await startAppUpdate();
  // The store starts out idle, so each case goes through exactly one check, and only the available
  // version leads on to an install.
  expect([check, install].map(({ mock }) => mock.calls.length)).toEqual([1, installs]);
  if (says) expect(answer).toContain(says);
  else expect(answer).toBeUndefined();
});

test('the top of the window is silent about what the app does by itself', async () => {
  const { tell } = updater(ready);
  render(<TitleUpdate />);
  const shown = () => document.querySelector('[data-title-update]')!.textContent;
  const silent: UpdateStatus[] = [{ state: 'checking' }, { state: 'up-to-date', current: 'b118' }, failed];
  for (const status of silent) {
    await tell(status);
    expect(shown()).toBe('');
  }
  // The same up-to-date status was silent in the loop; `asked` alone makes the difference.
  await act(async () => useUpdates.setState({ asked: true, status: silent[1]! }));
  expect(shown()).toBe('Up to date · b118');
});

test('a restart that waits names what it waits for, and goes on when it is told to', async () => {
  const { install, restartNow, tell } = updater(ready);
  render(<TitleUpdate />);
  await tell(ready);
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Update to b119' })));
  expect(install).toHaveBeenCalled();
  // The fake install tells `coming`. Its phase has no words of its own, so the name carries the
  // version and the 42 percent.
  expect(screen.getByRole('button', { name: 'Downloading b119 · 42%' }).ariaDisabled).toBe('true');

  // 'waiting' does have words of its own, so the percent, which is still 42, leaves the name.
  await tell({ ...coming, phase: 'waiting', holders: [{ kind: 'agents', projects: ['Kiln Day'] }] });
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Waiting to restart' })));
  expect(screen.getByRole('listitem').textContent).toBe('An agent is writing Kiln Day');
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Restart now' })));
  expect(restartNow).toHaveBeenCalled();
});

test.each<{ why: string; status: UpdateStatus; stage: string | undefined }>([
  { why: 'a version that he has not spoken of', status: { ...ready, version: 'b120' }, stage: 'ask' },
  { why: 'one that he has', status: ready, stage: undefined },
  { why: 'the same, after a crash', status: { ...ready, afterCrash: true }, stage: 'nudge' },
  { why: 'a way back to a good build', status: { ...ready, version: 'b117', rollback: {} }, stage: undefined },
  { why: 'an install', status: coming, stage: 'install' },
  { why: 'one that has stopped moving', status: { ...coming, stalled: true }, stage: undefined },
])('Zibbo speaks of an update once: $why', ({ stage, status }) => {
  // b119 counts as spoken of, so b120 is asked about and b119 is not, unless a crash came before.
  // The empty `rollback` is still truthy and silences b117.
  expect(nudgeOf(status, 'b119')?.stage).toBe(stage);
});
