/*
 * Drives navigation, the view history and the palette against a stubbed `desktop`, whose project
 * folders stand in the `folders` table. A test edits that table to decide which project opens,
 * when it does and with what error, then checks the current project, the settings or the notices
 * told. The stores are module state, so history and notices carry over from one test to the next.
 * The tests therefore step back and forth from the view they have just opened and do not count
 * from the start of the history.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useNoticeStack } from '../notices/noticeStore.ts';
import { CommandPalette } from '../palette/CommandPalette.tsx';
import { usePalette } from '../palette/paletteStore.ts';
import { openRecent } from '../project/openRecent.ts';
import { currentProject, setProject } from '../project/projectSession.ts';
import { refreshProjects } from '../project/recentProjects.ts';
import { renameFrom } from '../project/renames.ts';
import type { PaletteCommand } from '../screens/appParts.ts';
import { followMenu } from './menuCommands.ts';
import { navigateTo } from './navigateTo.ts';
import { followViews, goThroughHistory, viewsByPath } from './viewHistory.ts';
import { useView } from './viewStore.ts';

const project = (name: string) => ({ id: name, path: `/films/${name}`, name }) as RecentProject;
const go = (name: string) => navigateTo({ kind: 'project', path: `/films/${name}` });
/**
 * Rendered anew at every call, so the list is a snapshot of the store at that moment.
 */
const notices = () => renderHook(useNoticeStack).result.current.notices;
const told = () => notices().map(({ message }) => message);
/**
 * The key goes to whatever has the focus and bubbles up from there. Ctrl is held unless `held`,
 * spread last, says otherwise.
 */
const press = (key: string, held = {}) =>
  act(async () => void fireEvent.keyDown(document.activeElement!, { key, ctrlKey: true, ...held }));

/** The folders on the disk; each opens when its promise is kept. */
let folders: Record<string, Promise<void> | undefined>;
let stops: (() => void)[];

beforeEach(() => {
  folders = { boats: Promise.resolve(), trains: Promise.resolve() };
  // `/films/ferries` is cut to `ferries`; a name without an entry in the table fails like a folder
  // that is not on the disk.
  async function open(path: string) {
    const name = path.slice('/films/'.length);
    await (folders[name] ?? Promise.reject(new Error(`${name} is not there.`)));
    return project(name);
  }
  Element.prototype.scrollIntoView = () => {};
  // Takes a listener, never calls it, and hands back a stop that does nothing, as callers expect
  // one.
  const unheard = () => () => {};
  vi.stubGlobal('desktop', {
    projects: {
      open,
      // Built from the table at the time of the call: a folder deleted there is missing from the
      // next list too.
      list: async () => Object.keys(folders).map(project),
      remove: () => Promise.reject(new Error('The list is locked.')),
    },
    nav: { onCommand: unheard },
    file: { onCommand: unheard },
    settings: { onOpen: unheard },
    ui: { onNavigate: unheard },
    usage: { reportUsageLine() {} },
  });
  // Without settings, the comma key has to end in a notice, which one of the tests below relies
  // on.
  stops = [followViews(), followMenu({ hasSettings: false })];
});
afterEach(async () => {
  cleanup();
  // Has to come before the stops: the history hears of Home through its subscriptions, and the
  // next test's way back expects Home behind its first project.
  await navigateTo({ kind: 'home' });
  usePalette.setState({ open: false });
  for (const stop of stops) stop();
  vi.unstubAllGlobals();
});

test('Back and Forward follow a renamed project, and are not held up by one that is gone', async () => {
  await go('boats');
  // The old folder is gone from the disk, so Forward can succeed only if the history holds the new
  // path.
  folders = { ferries: Promise.resolve(), trains: Promise.resolve() };
  await renameFrom('/films/boats', async () => project('ferries'), [viewsByPath]);
  await goThroughHistory(-1);
  expect(currentProject()).toBeNull();
  await goThroughHistory(1);
  expect(currentProject()?.name).toBe('ferries');

  await go('trains');
  // The history is now Home, ferries, trains. Back fails on ferries, drops that entry and goes on
  // to Home by itself; one Forward then leads straight to trains.
  delete folders.ferries;
  await goThroughHistory(-1);
  expect(currentProject()).toBeNull();
  await goThroughHistory(1);
  expect(currentProject()?.name).toBe('trains');
});

test('closed settings lead back to the view below them, and come forward as they were left', async () => {
  await go('boats');
  await navigateTo({ kind: 'settings', section: 'general' });
  // Settings count as one view whatever their section, so this updates the entry in place and does
  // not add a second.
  await navigateTo({ kind: 'settings', section: 'shortcuts' });
  await Promise.resolve();
  useView.setState({ settings: null });
  // The history notes a change in a microtask. Without this turn it would still stand on the
  // settings, and Forward would have nowhere to go.
  await Promise.resolve();
  await goThroughHistory(1);
  expect(useView.getState().settings?.section).toBe('shortcuts');
  // The first Back uncovers boats and the second reaches Home, which shows that two visits to the
  // settings took up one step.
  await goThroughHistory(-1);
  await goThroughHistory(-1);
  expect(currentProject()).toBeNull();
});

test('who has gone on while a view was still opening stays there, and loses no step', async () => {
  await go('boats');
  await go('trains');
  let fail = () => {};
  folders.boats = new Promise((_, reject) => (fail = () => reject(new Error('The drive is gone.'))));
  // Not awaited: Home has to be chosen while boats is still opening.
  const slow = goThroughHistory(-1);
  await navigateTo({ kind: 'home' });
  fail();
  await slow;
  expect(currentProject()).toBeNull();
  folders.boats = Promise.resolve();
  // Noting Home ended the walk, so the late failure did not remove boats. Home was put right after
  // it, and Back finds it again.
  await goThroughHistory(-1);
  expect(currentProject()?.name).toBe('boats');
});

test('a slow opening does not take the page from a project that was made meanwhile', async () => {
  let arrive = () => {};
  folders.boats = new Promise((resolve) => (arrive = resolve));
  const slow = go('boats');
  // Any reason but `rename` raises `latest`, so boats arrives with an older number and is not set
  // as the project.
  setProject(project('new'), 'send');
  arrive();
  await slow;
  expect(currentProject()?.name).toBe('new');
});

test.each([
  { key: ',', words: 'This version of Vantora has no settings.' },
  { key: 'o', words: 'Folders are opened in the app’s own window.' },
])('a menu’s key that leads nowhere tells $words', async ({ key, words }) => {
  await press(key);
  expect(told()).toContain(words);
  expect(useView.getState().settings).toBeNull();
});

test('the palette has the keys and gives them back, goes through recent projects by Ctrl+Tab, and tells what fails', async () => {
  const run = () => Promise.reject(new Error('No program shows folders.'));
  const reveal: PaletteCommand = { id: 'reveal', section: 'Quick actions', label: 'Show', icon: null, run };
  render(
    <>
      <input aria-label="Words" autoFocus />
      <CommandPalette commands={[reveal]} />
    </>,
  );
  await act(refreshProjects);
  await press('p');
  expect(keyboardTaken()).toBe(true);
  // The same key closes the palette, and the focus returns to the field that had it before.
  await press('p');
  await expect.poll(() => document.activeElement?.getAttribute('aria-label')).toBe('Words');

  // The recent list is boats, trains, so the second Ctrl+Tab lands on trains. Enter is then
  // pressed without the Ctrl that `press` holds by default.
  await press('Tab');
  await press('Tab');
  await press('Enter', { ctrlKey: false });
  await expect.poll(() => currentProject()?.name).toBe('trains');

  await press('p');
  fireEvent.click(screen.getByText('Show'));
  await expect.poll(told).toContain('No program shows folders.');
});

test('a lost project opens once its folder is found, wherever the person has gone meanwhile', async () => {
  Object.assign(desktop.projects, {
    list: async () => [{ ...project('lost'), folderGone: true }],
    chooseFolder: async () => '/films/boats',
    relink: async (_lost: string, folder: string) => folder,
  });
  // `navigateTo` looks the path up among the recent projects; the refresh is what lets it know
  // that this folder is gone.
  await refreshProjects();
  await go('lost');
  await go('trains');
  await notices()
    .find(({ message }) => message.startsWith('lost'))!
    .action!.run(() => {});
  // Finding the folder calls `onFound`, which takes a fresh number. The opening asked for before
  // trains is then the latest choice and may set the project.
  await expect.poll(() => currentProject()?.name).toBe('boats');
});

test('a missing project that cannot be removed says why, in the place of its notice', async () => {
  await openRecent({ ...project('lost'), folderGone: true }, { onError: () => {} });
  const dismiss = vi.fn();
  // Earlier tests may have left notices in the store, so the newest is taken.
  await notices().at(-1)!.secondary!.run(dismiss);
  expect([told().at(-1), dismiss.mock.calls.length]).toEqual(['The list is locked.', 1]);
});
