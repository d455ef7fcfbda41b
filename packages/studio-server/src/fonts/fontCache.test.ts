/*
 * Runs one cache on a folder that can be written and one on a path that cannot be a folder, and
 * expects the same answers from both.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createFontCache } from './fontCache.ts';

test('the first writer of a font wins, and a cache that cannot be written gives way to a temporary one', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-font-cache-'));
  // An empty file stands where the second cache wants its folder, so its first write fails there
  // and moves it to a temporary one.
  await writeFile(join(folder, 'closed'), '');
  const warn = vi.fn();
  const [open, closed] = [createFontCache(folder, warn), createFontCache(join(folder, 'closed'), warn)];
  for (const cache of [open, closed]) {
    for (const text of ['first', 'second']) await cache.write('a.woff2', Buffer.from(text));
    onTestFinished(() => rm(cache.folder(), { recursive: true }));
    expect(String(await cache.read('a.woff2'))).toBe('first');
  }
  expect([open.folder(), closed.folder()]).toEqual([folder, expect.stringContaining('vantora-fonts-')]);
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('Font cache directory is unwritable'));
});
