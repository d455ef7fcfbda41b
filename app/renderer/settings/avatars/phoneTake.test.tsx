/*
 * Plays one recording through two short failures, one while polling and one while fetching, and
 * checks that the take still arrives.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { PhoneTake } from './PhoneTake.tsx';

afterEach(() => {
  cleanup();
  // The stubbed `desktop` is removed after cleanup has unmounted the component, so that its
  // effects end first.
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('what the phone records is not lost to a line that fails for a moment', async () => {
  // The fake clock drives both the pauses and Date.now, so the 60 seconds of the code pass only as
  // far as the test moves them.
  vi.useFakeTimers();
  const offline = { at: 'refused', message: 'Zentrik cannot be reached.' };
  // The Once value is used first: look one is refused and look two says done. phoneTake follows
  // the same pattern, with the retry as its second call.
  const phoneStatus = vi.fn().mockResolvedValue({ state: 'done' }).mockResolvedValueOnce(offline);
  const phoneTake = vi.fn().mockResolvedValue({ relPath: 'assets/take.mp4' }).mockResolvedValueOnce(offline);
  const phoneCode = async () => ({ code: 'abcd', url: 'http://phone.example', seconds: 60 });
  vi.stubGlobal('desktop', { avatars: { phoneCode, phoneStatus, phoneTake } });
  const taken = vi.fn();
  await act(async () => void render(<PhoneTake project="/film" onTaken={taken} onCancel={() => {}} />));
  for (const _look of [1, 2]) await act(async () => vi.advanceTimersByTimeAsync(2000));
  expect(screen.getByRole('alert').textContent).toBe(offline.message);
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Fetch it again' })));
  expect(taken).toHaveBeenCalledWith({ project: '/film', footage: 'assets/take.mp4' });
});
