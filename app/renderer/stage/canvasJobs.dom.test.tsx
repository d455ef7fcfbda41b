import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { CanvasJobStatus } from './CanvasJobStatus.tsx';
import { beginCanvasJob, isCanvasHeld, leaveCanvasMessage, useCanvasJobs } from '../studio/canvasJobs.ts';

const lines = () => screen.queryAllByRole('status').map(({ textContent }) => textContent);
const isHeld = () => isCanvasHeld('/film', useCanvasJobs.getState());

test('jobs are numbered while more than one has run, and an error holds the picture until it is put away', () => {
  const onCancel = vi.fn();
  const first = beginCanvasJob('/film', 'Cutting out');
  beginCanvasJob('/other', 'Elsewhere');
  const second = beginCanvasJob('/film', 'Painting', onCancel);
  render(<CanvasJobStatus project="/film" />);
  expect(lines()).toEqual(['(1) Cutting out', '(2) PaintingCancel']);
  act(() => first.end());
  fireEvent.click(screen.getByRole('button', { name: 'Cancel: (2) Painting' }));
  expect(onCancel).toHaveBeenCalledOnce();

  act(() => {
    second.end();
    leaveCanvasMessage({ project: '/film', tone: 'error', message: 'There was nothing to cut out.' });
  });
  expect(isHeld()).toBe(true);
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss' }));
  expect([isHeld(), lines()]).toEqual([false, []]);
});
