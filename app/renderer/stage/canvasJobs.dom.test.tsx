/*
 * Tests the job notices over a film together with the store behind them. Jobs are begun and ended
 * through the store's functions, while the rendered status shows what the person would see. One
 * test covers numbering, cancelling and errors; the other covers a renamed film and a covered
 * stage.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { CanvasJobStatus } from './CanvasJobStatus.tsx';
import { beginCanvasJob, canvasJobsByPath, isCanvasHeld, useCanvasJobs } from '../studio/canvasJobs.ts';

afterEach(cleanup);

const lines = () => screen.queryAllByRole('status').map(({ textContent }) => textContent);
const isHeld = () => isCanvasHeld('/film', useCanvasJobs.getState());

test('jobs are numbered while more than one has run, and an error holds the picture until it is put away', () => {
  const onCancel = vi.fn();
  const first = beginCanvasJob('/film', 'Cutting out');
  beginCanvasJob('/other', 'Elsewhere');
  const second = beginCanvasJob('/film', 'Painting', onCancel);
  render(<CanvasJobStatus project="/film" />);
  // The job of `/other` takes no number here. "Cancel" is the button's label, which runs into the
  // line's text.
  expect(lines()).toEqual(['(1) Cutting out', '(2) PaintingCancel']);
  act(() => first.end());
  fireEvent.click(screen.getByRole('button', { name: 'Cancel: (2) Painting' }));
  expect(onCancel).toHaveBeenCalledOnce();

  act(() => {
    second.end({ tone: 'error', message: 'There was nothing to cut out.' });
  });
  // Both jobs have ended, so it is the undismissed error that holds the picture.
  expect(isHeld()).toBe(true);
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss' }));
  expect([isHeld(), lines()]).toEqual([false, []]);
});

test('what work leaves to say waits over its film, whatever that is called by then, until it was seen', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const job = beginCanvasJob('/film', 'Cutting out');
  // The job began under the old path, yet its message must turn up under the new one.
  canvasJobsByPath.move('/film', { path: '/boat' } as RecentProject);
  job.end({ message: 'Done' });
  const stage = (isCovered: boolean) => (
    <div inert={isCovered}>
      <CanvasJobStatus project="/boat" />
    </div>
  );
  const { rerender } = render(stage(true));
  const wait = () => act(() => void vi.advanceTimersByTime(20_000));
  // Twenty seconds pass while the stage is inert, and the message must outlast them; uncovered,
  // the same wait clears it.
  wait();
  expect(lines()).toEqual(['Done']);
  rerender(stage(false));
  wait();
  expect(lines()).toEqual([]);
});
