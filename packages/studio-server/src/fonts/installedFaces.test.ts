/*
 * Compresses two real fonts at the same time through one instance and compares the outcome with
 * the same fonts done in turn, so answers that get swapped or mixed between overlapping requests
 * show up as a difference.
 */
import { readFile, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createInstalledFaces } from './installedFaces.ts';

const require = createRequire(import.meta.url);
const { decompress } = require('wawoff2') as { decompress: (font: Uint8Array) => Promise<Uint8Array> };

test('fonts that are compressed at the same time come out as they do one by one', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'faces-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const families = ['greek', 'vietnamese'];
  for (const family of families) {
    const font = await readFile(require.resolve(`@fontsource-variable/inter/files/inter-${family}-wght-normal.woff2`));
    // The package ships woff2, while the compressor takes TrueType or OpenType, so the fonts are
    // unpacked first.
    await writeFile(join(folder, family), await decompress(font));
  }
  const face = { offset: 0, isCollection: false, weight: '400', style: 'normal' } as const;
  // The cache stays empty, so both rounds really compress. A failed compression would fall back to
  // raw bytes with a warning, and that warning fails the test.
  const facesFor = createInstalledFaces({
    installed: { facesOf: async (family) => [{ ...face, file: join(folder, family) }] },
    cache: { folder: () => folder, read: async () => null, write: async () => {} },
    warn: expect.unreachable,
  });
  const together = await Promise.all(families.map(facesFor));
  expect(together).toEqual([await facesFor(families[0]!), await facesFor(families[1]!)]);
});
