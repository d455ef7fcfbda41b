/*
 * Runs the sync button and its panel against a stubbed desktop bridge. Before each test the film
 * has two changes to upload and the panel is opened by a press. Bridge calls are logged in `calls`
 * and stay pending until the test settles them through `answer`, so the state between press and
 * result can be looked at.
 */
import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { useNoticeStack } from '../frame/notices/noticeStore.ts';
import { SyncButton } from './SyncButton.tsx';
import { closeSyncPanel } from './syncPanelStore.ts';
import { changeSync, syncByPath } from './syncStore.ts';

/**
 * Prints the notices as plain text, so that a test can find them on the screen.
 */
const Told = () => useNoticeStack().notices.map(({ message }) => message);
const film = { id: 'f', path: '/films/ferry', name: 'Ferry' } as RecentProject;
const edited: SyncStatus = { at: 'changes-to-send', changes: { count: 2, added: 1, removed: 0 } };
const synced: SyncStatus = { at: 'up-to-date', snapshotId: 's2' };
let calls: unknown[];
/**
 * Settles the latest noted call only; each new call replaces it.
 */
let answer: (status: SyncStatus | Error) => void;

/**
 * Logs the bare name when no options came, otherwise a pair such as `['send', {}]`.
 */
const note = (name: string) => (_project: string, options?: unknown) => {
  calls.push(options === undefined ? name : [name, options]);
  return new Promise<SyncStatus>((settle, fail) => {
    answer = (status) => (status instanceof Error ? fail(status) : settle(status));
  });
};
/**
 * The async `act` lets promise work and redraws that follow the click run before the test goes on.
 */
const press = (name: string | RegExp) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
const become = (status: SyncStatus | Error) => act(async () => answer(status));

beforeEach(async () => {
  calls = [];
  globalThis.desktop = {
    sync: {
      ...{ send: note('send'), get: note('get'), check: note('check'), duplicate: note('duplicate') },
      // Answers at once and leaves `answer` alone, so the send that is being called off can still
      // be settled afterwards.
      cancel: async () => {
        calls.push('cancel');
        return edited;
      },
    },
    media: {},
    drafts: { keep: async () => undefined, read: async () => null },
    projects: { list: async () => [] },
  } as unknown as Desktop;
  // Must come before the render and the press, because the button is looked up by "2 to upload".
  changeSync(film.path, { status: edited });
  render(
    <>
      <SyncButton project={film} />
      <Told />
    </>,
  );
  await press(/^Sync: 2 to upload, /);
});
// The page is unmounted first, then the module-wide stores are reset, since they would carry over
// into the next test.
afterEach(() => {
  cleanup();
  closeSyncPanel();
  syncByPath.free!(film.path);
});

test('a send goes out once, without an empty note, and can be called off while it runs', async () => {
  fireEvent.change(screen.getByRole('textbox'), { target: { value: '   ' } });
  await press('Send changes');
  // Enter comes while the first send is still pending. The single `send` in the log at the end
  // shows that it started no second one.
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' });
  // The stub reports no progress, so the status that brings the Cancel button is set by hand.
  act(() => changeSync(film.path, { status: { at: 'preparing' } }));
  await press('Cancel');
  await become(synced);
  screen.getByRole('heading', { name: 'Up to date' });
  expect(calls).toEqual([['send', {}], 'cancel']);
});

test('what fails is told where it was pressed, and the next press takes it away', async () => {
  await press('Send changes');
  await become(new Error('Another send is under way. Wait until it is done.'));
  expect(screen.getByRole('alert').textContent).toMatch(/^Another send/);
  await press('Send changes');
  // The alert is gone while the second send is still pending, so it is the press that clears it
  // and not the result.
  expect(screen.queryByRole('alert')).toBeNull();
  await become(synced);
});

test('a copy is finished also when its form was left, and is told of then', async () => {
  await press('More sync actions');
  await act(async () => void fireEvent.click(screen.getByRole('menuitem', { name: 'Make a copy…' })));
  await press('Make a copy');
  await press('Close');
  // The panel is closed by now. A copy answers with a path and not a sync status, hence the cast.
  await act(async () => answer({ projectPath: '/films/Ferry copy' } as unknown as SyncStatus));
  expect(calls).toEqual([['duplicate', { version: 'mine', name: 'Ferry copy' }]]);
  screen.getByText(/“Ferry copy” is ready. It doesn’t sync./);
});

test('whoever goes to a project’s workspace keeps both answers in view until they are there', async () => {
  const workspace = { id: 'studio', name: 'Studio Holm' };
  const signedIn = { id: 'ada', name: 'Ada Holm' };
  const off = { at: 'off', reason: 'other-workspace', changes: null, signedIn, workspace } as SyncStatus;
  // This promise never settles, which holds the switch in its busy state for the rest of the test.
  globalThis.desktop.account = { workspaces: () => new Promise(() => undefined) } as never;
  await act(async () => changeSync(film.path, { status: off }));
  const go = screen.getByRole('button', { name: 'Switch to Studio Holm' });
  await press('Switch to Studio Holm');
  const notNow = screen.getByRole('button', { name: 'Not now' });
  expect([go, notNow].map((button) => button.getAttribute('aria-disabled'))).toEqual(['true', 'true']);
  expect(go.getAttribute('aria-busy')).toBe('true');
  await press('Not now');
  // The buttons are marked with `aria-disabled`, which doesn't stop a click in the DOM. The press
  // on "Not now" therefore has to be ignored by the code, and the first button must still be in
  // place.
  expect(go.isConnected).toBe(true);
});
