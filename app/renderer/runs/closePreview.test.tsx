/*
 * Checks that ClosePreview stays usable after a close that failed, and that once a close has
 * succeeded further presses no longer reach the bridge.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { useNoticeStack } from '../frame/notices/noticeStore.ts';
import { ClosePreview } from './ClosePreview.tsx';

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

const Told = () => useNoticeStack().notices.map(({ message }) => message);

test('a preview that stays can be asked to close again; one that goes is asked once', async () => {
  const close = vi.fn(async () => 'closed').mockResolvedValueOnce('failed');
  vi.stubGlobal('desktop', { agent: { closeHoldingPreview: close } });
  const { container } = render(
    <>
      <ClosePreview jobId="job" />
      <Told />
    </>,
  );
  const button = screen.getByRole<HTMLButtonElement>('button', { name: 'Close preview and run' });
  const press = () => act(async () => void fireEvent.click(button));
  await press();
  expect(container.textContent).toContain('The preview did not close.');
  // The first of these presses gets the mock's default 'closed'. The other two must add no call,
  // which leaves two in total with the failed one.
  for (let times = 0; times < 3; times += 1) await press();
  expect(close.mock.calls).toEqual([['job'], ['job']]);
});
