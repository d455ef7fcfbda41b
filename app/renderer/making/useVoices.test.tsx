/*
 * Tests useVoices against a stubbed `desktop` whose list call hands out prepared answers one after
 * the other. One test drives fake timers to see when looking at an unfinished voice ends; the
 * other follows paging, a refusal and a saved key. The order of the prepared answers is the order
 * in which the hook must ask.
 */
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { useVoices } from './useVoices.ts';

afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
const voice = (voice_id: string, more: Partial<Voice> = {}): Voice => ({ voice_id, name: voice_id, ...more });
const own = (status: string, more: Partial<Voice> = {}) => voice('own', { type: 'private', status, ...more });

function service(answers: object[]) {
  // Replaced once the hook registers its listener; the returned tellKey reads it only when called,
  // so it reaches that listener.
  let tellKey = (_hasKey: boolean) => {};
  // Once the answers run out, further calls are refused instead of hanging.
  const list = vi.fn(async (_page: object) => answers.shift() ?? { at: 'refused', message: 'No more.' });
  const onChanged = (hear: typeof tellKey) => ((tellKey = hear), () => {});
  vi.stubGlobal('desktop', { voices: { list }, zentrikKey: { onChanged } });
  return { list, tellKey: (hasKey: boolean) => act(async () => tellKey(hasKey)) };
}
const show = async () => {
  let hook!: { current: ReturnType<typeof useVoices> };
  // The async act also waits for the first read to settle, so `known` is filled when this returns.
  await act(async () => void (hook = renderHook(useVoices).result));
  return hook;
};

test('a voice that is being made is looked at until it can be heard, and not for ever', async () => {
  vi.useFakeTimers();
  const sample = { preview_audio_url: 'https://x.test/a.wav' };
  const { list } = service([
    { at: 'ready', value: [own('PENDING')] },
    { at: 'ready', value: [own('ACTIVE')] },
    { at: 'ready', value: [own('ACTIVE', sample)] },
  ]);
  const hook = await show();
  // The looks come after 4 and then 6 more seconds, at 4 s and 10 s. With the first read that
  // makes 3 calls, and the rest of the minute must add none.
  for (let steps = 0; steps < 12; steps += 1) await act(() => vi.advanceTimersByTimeAsync(5_000));
  expect(list).toHaveBeenCalledTimes(3);
  expect(hook.current.known!.voices).toEqual([own('ACTIVE', sample)]);

  // Unmounts the first hook before its `desktop` is replaced.
  cleanup();
  const stuck = service(Array.from({ length: 99 }, () => ({ at: 'ready', value: [own('PENDING')] })));
  await show();
  // Twelve looks with pauses growing by 1.5 are over after about 17 minutes; with the first read
  // that is 13 calls, however long the day.
  await act(() => vi.advanceTimersByTimeAsync(24 * 60 * 60_000));
  expect(stuck.list.mock.calls.length).toBeLessThan(20);
});

test('pages join the list, each voice once; a refusal keeps what is there, and a key that is saved mends it', async () => {
  const { list, tellKey } = service([
    { at: 'ready', value: [voice('a')], next: { library: '2' } },
    { at: 'ready', value: [voice('a'), voice('b')], next: { library: '3' } },
    { at: 'refused', message: 'Your key is refused.', need: 'key' },
    { at: 'ready', value: [voice('c')], next: {} },
  ]);
  const hook = await show();
  await act(() => hook.current.more('library'));
  // Nothing has been refused yet, so a saved key must not start a new read: the last call is still
  // the one for page 2.
  await tellKey(true);
  expect(list).toHaveBeenLastCalledWith({ type: 'library', token: '2' });
  await act(() => hook.current.more('library'));
  expect(hook.current.known).toMatchObject({ refusal: { need: 'key' }, voices: [voice('a'), voice('b')] });
  // After the refusal the list begins anew, so 'a' and 'b' are gone and only 'c' is left.
  await tellKey(true);
  expect(hook.current.known).toEqual({ voices: [voice('c')], next: {} });
});
