/*
 * Drives a media source through a stubbed fetch: failures are passed to getRetryDelay by hand,
 * since nothing here retries by itself. The source keeps its count between calls, so the order of
 * the steps matters.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { mediaSourceOptions } from './mediaSource.ts';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const range = { headers: { Range: 'bytes=100-' } };
const failureOf = (read: Promise<Response>) =>
  read.then((answer) => answer.text()).catch((failure: unknown) => failure);

test.each([
  { status: 404, delays: [null] },
  { status: 503, delays: [0.5, 1, 1.5, null] },
])('a range answered with $status is tried again after $delays', async ({ status, delays }) => {
  const source = mediaSourceOptions('thumbnail');
  vi.stubGlobal('fetch', async () => new Response('', { status, headers: { etag: '"first"' } }));
  const failure = await failureOf(source.fetchFn('/a', range));
  // Asking is what counts a try: the same 503 failure gives 0.5, 1, 1.5 and then null, while a 404
  // gives null at once.
  expect(delays.map(() => source.getRetryDelay(0, failure))).toEqual(delays);

  vi.stubGlobal('fetch', async () => new Response('bytes', { headers: { etag: '"second"' } }));
  // Reading to the end clears the count for byte 100, so the old failure starts again at the first
  // delay. The etag stays that of the first answer.
  expect(await failureOf(source.fetchFn('/a', range))).toBe('bytes');
  expect([source.getRetryDelay(0, failure), source.etagOf()]).toEqual([delays[0], '"first"']);
});

test('a server that sends its head and then nothing fails the read, which is tried again', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', async (_: string, { signal }: RequestInit) => {
    const start = (stream: ReadableStreamDefaultController) =>
      signal!.addEventListener('abort', () => stream.error(signal!.reason));
    // The head comes at once and the body stays silent, so the 8000 ms run out on the body's first
    // read.
    return new Response(new ReadableStream({ start }));
  });
  const source = mediaSourceOptions('thumbnail');
  const failed = failureOf(source.fetchFn('/a', range));
  await vi.advanceTimersByTimeAsync(8_000);
  expect(await failed).toMatchObject({
    read: { reason: 'stalled', start: 100 },
    cause: { message: 'No bytes for 8000 ms' },
  });
  expect(source.getRetryDelay(0, await failed)).toBe(0.5);
});
