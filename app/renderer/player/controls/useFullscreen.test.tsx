/*
 * Checks that `useFullscreen` keeps a second press made during a change and acts on it once that
 * change is over. The request to enter is a promise that the test settles by hand, which holds the
 * hook between the two presses.
 */
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { useFullscreen } from './useFullscreen.ts';

afterEach(() => {
  cleanup();
  Reflect.deleteProperty(document, 'exitFullscreen');
});

test('a press while the film is on its way to the full screen leads out of it again', async () => {
  let enter = () => {};
  const stage = document.createElement('div');
  stage.requestFullscreen = vi.fn(() => new Promise<void>((done) => (enter = done)));
  document.exitFullscreen = vi.fn(async () => {});
  const { result } = renderHook(() => useFullscreen({ current: stage }));
  const toggle = () => result.current[1]();
  toggle();
  toggle();
  // The second press has only turned the wanted state round; leaving must wait for the entry to
  // settle.
  expect(document.exitFullscreen).not.toHaveBeenCalled();
  await act(async () => enter());
  // The hook goes on some promise steps after `enter`, hence the polling.
  await expect.poll(() => document.exitFullscreen).toHaveBeenCalledOnce();
  expect(stage.requestFullscreen).toHaveBeenCalledOnce();
});
