/*
 * Checks how `WaitingExports` orders its rows while a move is under way. The list is drawn with
 * two jobs, the second is moved up by keyboard, and new `waiting` props then play the part of the
 * line's answer.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { WaitingExports } from './WaitingExports.tsx';

afterEach(() => vi.unstubAllGlobals());

test('the order that was asked for is shown until the line answers, and never again after that', () => {
  vi.stubGlobal('fetch', async () => Response.json({ moved: true }));
  const project = { path: '/film', name: 'Film' } as RecentProject;
  const entry = (jobId: string, place: number) => ({ jobId, place, label: jobId, queued: true }) as RenderEntry;
  const [before, after] = [
    [entry('one', 1), entry('two', 2)],
    [entry('two', 1), entry('one', 2)],
  ];
  const shown = () => screen.getAllByRole('listitem').map((row) => row.dataset.job);
  const line = (waiting: RenderEntry[]) => <WaitingExports project={project} waiting={waiting} startsIn={{}} />;
  const { rerender } = render(line(before));

  // There is no await before the next check, so the new order has to show before the stubbed fetch
  // can answer.
  fireEvent.keyDown(screen.getAllByRole('listitem')[1]!, { key: 'ArrowUp', altKey: true });
  expect(shown()).toEqual(['two', 'one']);
  rerender(line(after));
  // Going back to the first order shows whether the request was let go: if it were still held,
  // 'two' would stay on top.
  rerender(line(before));
  expect(shown()).toEqual(['one', 'two']);
});
