/*
 * Drives `OpeningSplash` through a stubbed bridge and the real project and cover stores, and reads
 * the progress bar as the sign that the window is covered. `tell` plays the main process;
 * `uncover` and `setProject(null)` reset the shared stores between tests.
 */
import type { Opening } from '@vantora/studio-contracts/bridge/areas/launch.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { advanceCover, uncover } from '../project/coveredProject.ts';
import { setProject } from '../project/projectSession.ts';
import { OpeningSplash } from './OpeningSplash.tsx';

let tell: (opening: Opening | null) => void;
beforeEach(() => {
  const onOpeningChanged = (listener: typeof tell) => {
    tell = listener;
    return () => undefined;
  };
  // `opening` answers null, so nothing but `tell` brings news from the main process.
  vi.stubGlobal('desktop', { launch: { opening: async () => null, onOpeningChanged } });
  render(<OpeningSplash />);
});
afterEach(() => {
  uncover();
  cleanup();
  setProject(null);
  vi.unstubAllGlobals();
});

/**
 * Null stands for no bar at all, hence no cover.
 */
const reached = () => screen.queryByRole('progressbar')?.getAttribute('aria-valuenow') ?? null;
const boat = { id: 'boat', path: '/films/Boat', name: 'Boat' } as RecentProject;

test('the window is covered from the first byte to the first picture, and the bar never goes back', () => {
  const seen = [reached()];
  const steps = [
    () => tell({ name: 'Boat', fraction: 0.5 }),
    () => setProject(boat),
    () => tell(null),
    () => advanceCover(0.7),
    () => advanceCover(0.6),
    () => uncover(),
  ];
  for (const step of steps) {
    act(step);
    seen.push(reached());
  }
  // The first entry is taken before any step. After `tell(null)` the 50 stays, now from the store;
  // 0.6 after 0.7 leaves it at 70.
  expect(seen).toEqual([null, '50', '50', '50', '70', '70', null]);
});

test.each([
  { why: 'nothing has come', then: () => undefined },
  { why: 'the person goes elsewhere', then: () => setProject({ ...boat, path: '/films/Ferry' }) },
])('the page is free where $why', ({ then, why }) => {
  // This switch comes before the first telling, so it is not counted as an arrival. In the first
  // case no other follows, and the cover goes at `tell(null)`.
  act(() => setProject(boat));
  act(() => tell({ name: 'Ship', fraction: 0.2 }));
  if (why !== 'nothing has come') act(() => setProject({ ...boat, path: '/films/Ship' }));
  act(() => tell(null));
  act(then);
  expect(reached()).toBeNull();
});
