/*
 * Tests that two users of one font address share a face, and that it stays until both have
 * released it.
 */
import { expect, test, vi } from 'vitest';
import { loadFontFile } from './fontFiles.ts';

test('a font that two places show is one face, and leaves the page with the last of them', async () => {
  // A plain set can stand for `document.fonts`, as only `add` and `delete` are called on it.
  const page = new Set<unknown>();
  vi.stubGlobal(
    'FontFace',
    class {
      load = async () => this;
    },
  );
  Object.defineProperty(document, 'fonts', { value: page, configurable: true });
  const [one, other] = [loadFontFile('/a.ttf', false), loadFontFile('/a.ttf', false)];
  expect((await one.font).family).toBe((await other.font).family);
  one.release();
  // A repeated release must not use up the other user's share.
  one.release();
  await one.font;
  expect(page.size).toBe(1);
  other.release();
  // Polled, because the face is removed in a promise callback after the release.
  await expect.poll(() => page.size).toBe(0);
});
