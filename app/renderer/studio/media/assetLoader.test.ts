/*
 * Drives the asset loader through its queue, its timeouts and its eviction, with loads that end
 * only when a test says so. Each test takes a fresh loader from `bench`, leases assets, lets the
 * pending work run with `settle`, and ends loads by their place in `loads`. That list grows in the
 * order in which loads start, so it also shows what the queue chose. Time moves by fake timers
 * only.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createMediaAssetLoader, type AssetRequest, type Loaded } from './assetLoader.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * To be called inside a test: `Date.now` is read here, after the fake timers are in, so the
 * loader's clock moves together with its timeouts.
 */
function bench() {
  const loader = createMediaAssetLoader(undefined, Date.now);
  // `end` also takes a rejected promise, which is how a test makes a pending load fail.
  const loads: { key: string; signal: AbortSignal; end: (loaded: Loaded<string> | Promise<never>) => void }[] = [];
  const ask = (key: string, more: Partial<AssetRequest<string>> = {}): AssetRequest<string> => ({
    key,
    projectId: 'p',
    sessionEpoch: 0,
    kind: 'video',
    priority: 'visible',
    load: (signal) => new Promise((end) => loads.push({ key, signal, end })),
    ...more,
  });
  const lease = (request: AssetRequest<string>, listener = () => {}) => loader.acquire(request, listener);
  return { loader, loads, ask, lease, settle: () => vi.advanceTimersByTimeAsync(0) };
}

test('what is seen loads first, once for all who want it, and not while the page is hidden', async () => {
  const { loader, loads, ask, lease, settle } = bench();
  loader.setHidden(true);
  const far = lease(ask('far', { priority: 'overscan' }));
  const shared = [lease(ask('near')), lease(ask('near'))];
  lease(ask('later'));
  lease(ask('wave', { kind: 'waveform', priority: 'overscan' }));
  await settle();
  expect(loads).toEqual([]);

  loader.setHidden(false);
  await settle();
  // There is one slot for video, so `far` and `later` wait; `wave` has slots of its own kind and
  // starts despite its low priority.
  expect(loads.map(({ key }) => key)).toEqual(['near', 'wave']);
  shared[0]!.release();
  expect(loads[0]!.signal.aborted).toBe(false);
  far.updatePriority('interaction');
  shared[1]!.release();
  await settle();
  expect(loads[0]!.signal.aborted).toBe(true);
  // `far` was asked for as overscan, but its raised priority now puts it before `later`.
  expect(loads.at(-1)!.key).toBe('far');
  expect(loader.getDiagnostics()).toMatchObject({ queued: 1, activeByKind: { video: 1, waveform: 1 } });
});

test('a load that comes too late is thrown away; after a rest it is tried again, for its first holder too', async () => {
  const { loader, loads, ask, lease, settle } = bench();
  const [heard, dispose] = [vi.fn<() => void>(), vi.fn<() => void>()];
  lease(ask('a'), heard);
  await vi.advanceTimersByTimeAsync(60_000);
  loads[0]!.end({ value: 'late', weight: 1, dispose });
  // No time has passed since the failure, so this lease finds the error and starts nothing.
  lease(ask('a'));
  await settle();
  expect(loader.getSnapshot(ask('a'))).toMatchObject({ error: { message: 'Thumbnail load timed out after 60000ms' } });
  expect(dispose).toHaveBeenCalledOnce();

  await vi.advanceTimersByTimeAsync(15_000);
  lease(ask('a'));
  await settle();
  heard.mockClear();
  loads[1]!.end({ value: 'good', weight: 1 });
  await settle();
  expect(heard).toHaveBeenCalled();
  expect(loader.getSnapshot(ask('a'))).toEqual({ status: 'ready', value: 'good' });
});

test('a failure that nobody holds is forgotten after its rest', async () => {
  const { loader, ask, lease, settle } = bench();
  const fail = (key: string) => lease(ask(key, { load: () => Promise.reject(new Error('no picture')) }));
  const first = fail('a');
  await settle();
  first.release();
  expect(loader.getDiagnostics().failed).toBe(1);
  await vi.advanceTimersByTimeAsync(15_000);
  fail('b');
  await settle();
  // The failure of `b` sweeps out `a`, so the one counted is `b` itself. An asset without an entry
  // reads as queued.
  expect([loader.getDiagnostics().failed, loader.getSnapshot(ask('a')).status]).toEqual([1, 'queued']);
});

test('a held kind goes back into the queue, and a full cache drops only what nobody shows', async () => {
  const { loader, loads, ask, lease, settle } = bench();
  const leases = ['shown', 'gone', 'new'].map((key) => lease(ask(key)));
  await settle();
  loader.hold('video', true);
  // The hold has already aborted this load, so its rejection must not turn the entry into an
  // error.
  loads[0]!.end(Promise.reject(new Error('stopped')));
  loader.hold('video', false);
  for (const at of [1, 2, 3]) {
    await settle();
    if (at === 3) leases[1]!.release();
    // Three times 40 MiB is 120, over the 96 allowed. `shown` is older but leased, so `gone` is
    // dropped and 80 remain.
    loads[at]!.end({ value: 'x', weight: 40 * 2 ** 20 });
  }
  await settle();
  expect(['shown', 'gone', 'new'].map((key) => loader.getSnapshot(ask(key)).status)).toEqual([
    'ready',
    'queued',
    'ready',
  ]);
});

test('what was shown while the cache was full goes when nobody shows it any more', async () => {
  const { loader, loads, ask, lease, settle } = bench();
  const leases = ['a', 'b', 'c', 'd'].map((key) => lease(ask(key)));
  for (const at of leases.keys()) {
    await settle();
    loads[at]!.end({ value: 'x', weight: 40 * 2 ** 20 });
  }
  await settle();
  for (const { release } of leases) release();
  // Four leased pictures make 160 MiB. Releasing the first leaves 120, the second 80, which fits,
  // so the last two stay.
  expect(loader.getDiagnostics().cacheEntries).toBe(2);
});
