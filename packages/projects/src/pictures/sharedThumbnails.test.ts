/*
 * Runs the shared list and the picture cache together against made-up reviews and responses. The
 * first test follows a picture from a first, empty listing to its data address and then switches
 * accounts; the second checks the order in which the cache lets pictures go.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { Response } from 'undici';
import { expect, test } from 'vitest';

import { createThumbnailCache, thumbnailSource } from './reviewThumbnail.ts';
import { createSharedThumbnails } from './sharedThumbnails.ts';

const jpeg = () => new Response(Buffer.from('ffd8ffe0', 'hex'));
const listOf = (...paths: string[]) => paths.map((path) => ({ path, realPath: path }) as RecentProject);
const review = (url: string, version_id = 'v2') => ({
  project_id: 'p',
  latest_ready_version_id: 'v2',
  latest_ready_thumbnail: { version_id, expires_at: '2999-01-01', url },
});

test('a review’s picture stands in for a poster, for the account that it was fetched for', async () => {
  let [identity, changes] = ['ada', 0];
  const shared = createSharedThumbnails(
    {
      identity: () => identity,
      stampOf: async (project) => (project === '/own' ? null : 'stamp'),
      reviewOf: async (project) => review(`https://pictures.test${project}?signed`),
    },
    () => changes++,
    createThumbnailCache(async (url) => (String(url).includes('/page') ? new Response('<html>') : jpeg())),
  );
  const keys = () => shared.list(listOf('/shared', '/page', '/own')).map(({ sharedThumbnail }) => sharedThumbnail?.key);
  // Answers without keys, but starts the refresh whose end the poll waits for. Three projects fit
  // into one batch, so there is one change.
  keys();
  await expect.poll(() => changes).toBe(1);
  const [good, bad, none] = keys();
  // The key leaves out the query, so `?signed` and `?other` give the same one.
  expect([good, none]).toEqual([thumbnailSource(review('https://pictures.test/shared?other'))!.key, undefined]);
  // The order matters: asking for the bad picture clears its source, and the last listing then has
  // no key for it.
  expect([await shared.image(good!), await shared.image(bad!), keys()[1]]).toEqual([
    'data:image/jpeg;base64,/9j/4A==',
    null,
    undefined,
  ]);
  identity = 'bo';
  // The new account starts with an empty map, so the old key finds nothing.
  expect(await shared.image(good!)).toBeNull();
  const refused = [review('http://a.test/a'), review('https://me:pw@a.test/a'), review('https://a.test/a', 'v1')];
  expect(refused.map((one) => thumbnailSource(one))).toEqual([undefined, undefined, undefined]);
});

test('the 33rd picture pushes out the one that was asked for longest ago', async () => {
  const asked: string[] = [];
  const image = createThumbnailCache(async (url) => (asked.push(String(url)), jpeg()));
  // Keys 0 to 31 fill the cache. Asking for 0 again makes 1 the oldest, 32 pushes 1 out, 0 is
  // still there, and 1 has to be fetched anew.
  for (const key of [...Array(32).keys(), 0, 32, 0, 1].map(String)) await image({ key, url: key, expiresAt: 0 });
  expect(asked.slice(32)).toEqual(['32', '1']);
});
