/*
 * Runs `ScreenSwitch` with the real loader, session and link handling against a stubbed `desktop`.
 * Each test holds back the screen's code or the opening of a folder and releases it by hand, so
 * that the states in between can be checked. What is on screen is told by the texts "Home" and
 * "editing" with the project's name.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { navigateTo } from '../navigation/navigateTo.ts';
import { bindAppHost } from '../hosts/hosts.ts';
import { openAddressedProject, openLinkedProject } from '../project/linkedProject.ts';
import { setProject } from '../project/projectSession.ts';
import { projectScreenLoader, type ProjectScreenView } from './projectScreen.ts';
import { ScreenSwitch } from './ScreenSwitch.tsx';

const project = (name: string) => ({ id: name, path: `/films/${name}`, name }) as RecentProject;
const Film: ProjectScreenView = (props) => <p>editing {props.project.name}</p>;

/**
 * Answers the loader without starting it: each test decides when the code is fetched.
 */
function show(load: () => Promise<ProjectScreenView>) {
  const parts = { home: () => <p>Home</p>, homePages: {}, project: projectScreenLoader(load) };
  render(<ScreenSwitch parts={parts} />);
  return parts.project;
}

/** Lets a test say when the main process has opened a folder. */
let opened: Record<string, (project: RecentProject) => void>;

beforeEach(() => {
  opened = {};
  // Stays pending until the test calls the resolver kept under its path, which lets two openings
  // finish in either order.
  const open = (path: string) => new Promise((resolve) => (opened[path] = resolve));
  // The id `gone` plays a project that no longer has a folder.
  const pathOfId = async (id: string) => (id === 'gone' ? null : `/films/${id}`);
  vi.stubGlobal('desktop', { projects: { open, pathOfId }, usage: { reportUsageLine() {} } });
});
afterEach(() => {
  cleanup();
  setProject(null);
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('Home stays until the code of the project screen is here', async () => {
  let arrive = (_view: ProjectScreenView) => {};
  const loader = show(() => new Promise((resolve) => (arrive = resolve)));
  // `start` calls `load` at once, so `arrive` is the real resolver from here on.
  void loader.start();
  act(() => setProject(project('boats')));
  expect(screen.queryByText('Home')).not.toBeNull();
  await act(async () => {
    arrive(Film);
    // A second `start` answers the same promise and fetches nothing again; awaiting it waits until
    // the view has reached the subscribers.
    await loader.start();
  });
  expect(screen.queryByText('editing boats')).not.toBeNull();

  // A link to a missing project leaves the open one in place, and the address names that one
  // again.
  await act(() => openLinkedProject('?project=gone'));
  expect([screen.queryByText('editing boats') !== null, location.search]).toEqual([true, '?project=boats']);
});

test('a page that opens on a project shows Home only when the project is gone', async () => {
  const loader = show(() => Promise.resolve(Film));
  const openOn = (id: string) => {
    history.replaceState(null, '', `?project=${id}`);
    return openAddressedProject(loader);
  };
  await act(() => openOn('gone'));
  expect(screen.queryByText('Home')).not.toBeNull();

  let arrival: Promise<void>;
  await act(async () => {
    // Not awaited here, as the folder has not been opened yet: the code is ready, the project is
    // not, and Home must already be absent.
    arrival = openOn('boats');
    await loader.start();
  });
  expect(screen.queryByText('Home')).toBeNull();
  await act(async () => {
    opened['/films/boats']!(project('boats'));
    await arrival;
  });
  expect(screen.queryByText('editing boats')).not.toBeNull();
});

test('code that cannot be loaded is told, and Home still works', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const loader = show(() => Promise.reject(new Error('500')));
  // Does not reject, since the loader turns the failure into state. Home stays until a project is
  // set, because the failure is drawn for an open project alone.
  await act(() => loader.start());
  expect(screen.queryByText('Home')).not.toBeNull();
  act(() => setProject(project('boats')));
  expect(screen.getByRole('alert').textContent).toContain('This part of the app stopped working.');
});

test('a slow opening does not take the page away from a later choice', async () => {
  const loader = show(() => Promise.resolve(Film));
  await act(async () => {
    await loader.start();
    const slow = navigateTo({ kind: 'project', path: '/films/slow' });
    const quick = navigateTo({ kind: 'project', path: '/films/quick' });
    opened['/films/quick']!(project('quick'));
    await quick;
    // The earlier request is answered last, when `quick` is already open, and must not replace it.
    opened['/films/slow']!(project('slow'));
    await slow;
  });
  expect(screen.queryByText('editing quick')).not.toBeNull();
});

test('a link that says so sends a failed run again, and not once more when its page is loaded anew', async () => {
  const jobs = [{ id: 'run', status: 'failed' }];
  // Added to this test's own stub; `beforeEach` builds a new one for the next.
  Object.assign(desktop, { agent: { jobs: async () => jobs } });
  const resend = vi.fn(async () => {});
  bindAppHost({ resend });
  history.replaceState(null, '', '?project=boats&run=run&retry=1');
  await act(async () => {
    const opening = openLinkedProject();
    // The folder is asked for some asynchronous steps after the call, so its resolver has to be
    // waited for before it can be used.
    await vi.waitFor(() => expect(opened['/films/boats']).toBeDefined());
    opened['/films/boats']!(project('boats'));
    await opening;
  });
  expect(resend).toHaveBeenCalledExactlyOnceWith(jobs[0]);
  // With `retry` gone from the address, loading the page anew does not ask for the run again.
  expect(location.search).not.toContain('retry');
});
