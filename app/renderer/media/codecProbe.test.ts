/*
 * Runs `probeCodec` against a stubbed `fetch`, one row for each kind of server answer. Only the
 * fields a row names are compared, and a null answer stands for a request that fails on the
 * network.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { probeCodec, type CodecProbe } from './codecProbe.ts';

afterEach(() => vi.unstubAllGlobals());

/**
 * The whole size stands after the slash. 1536 / 1024 is 1.5 and rounds to 2; 511 / 1024 rounds to
 * 0, yet reads as 'found' because the size itself is not zero.
 */
const ranged = (size: number) => ({ status: 206, headers: { 'content-range': `bytes 0-0/${size}` } });

// Both 404 rows leave `kb` empty: a content-length counts only with status 200. The JSON content
// type alone tells an unknown project from a lost file.
test.each([
  { why: 'a file', answer: ranged(1536), found: { kb: 2, read: 'found' } },
  { why: 'less than half a kilobyte', answer: ranged(511), found: { kb: 0, read: 'found' } },
  {
    why: 'one that holds nothing yet',
    answer: { status: 416, headers: { 'content-range': 'bytes */0' } },
    found: { kb: 0, read: 'empty' },
  },
  {
    why: 'a server that does not know the project',
    answer: { status: 404, headers: { 'content-type': 'application/json', 'content-length': '40' } },
    found: { kb: '', read: 'no_project' },
  },
  { why: 'a file that is gone', answer: { status: 404 }, found: { kb: '', read: 'no_file' } },
  {
    why: 'what the server says of it',
    answer: { status: 200, headers: { 'content-length': '4096', 'x-vna-codec': 'hevc', 'x-vna-why': 'codec' } },
    found: { kb: 4, read: 'found', codec: 'hevc', why: 'codec' },
  },
  { why: 'no answer', answer: null, found: { kb: '', read: 'failed', codec: 'unknown', why: 'na' } },
] as { why: string; answer: ResponseInit | null; found: Partial<CodecProbe> }[])('$why', async ({ answer, found }) => {
  vi.stubGlobal('fetch', () =>
    answer ? Promise.resolve(new Response('', answer)) : Promise.reject(new TypeError('Failed to fetch')),
  );
  expect(await probeCodec('/api/projects/p/preview/talk.mp4')).toMatchObject(found);
});
