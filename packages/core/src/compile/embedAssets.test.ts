/*
 * Checks how files are slimmed and put into a page, without touching a disk. The first test builds
 * tiny PNGs from raw chunks and compares bytes; the second feeds a small page through a URL maker
 * that reads from a record and has very low limits, then looks at the page and the warnings.
 */
import { expect, test } from 'vitest';
import { createDataUrlMaker, embedAssets } from './embedAssets.ts';
import { stripPngChunks } from './pngChunks.ts';

/**
 * Four zero bytes stand where a PNG has its checksum. The length counts characters, which equals
 * the bytes only for ASCII data.
 */
const chunk = (type: string, data: string) => {
  const length = Buffer.alloc(4);
  length.writeUInt32BE(data.length);
  return Buffer.concat([length, Buffer.from(type + data), Buffer.alloc(4)]);
};
const png = (...chunks: Buffer[]) =>
  Buffer.concat([Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]), ...chunks]);

test('a picture loses what nobody sees, and only that', () => {
  const seen = [chunk('IHDR', 'x'), chunk('IEND', '')];
  const whole = png(seen[0]!, chunk('tEXt', 'a word'), seen[1]!);
  expect(Buffer.from(stripPngChunks(whole)!)).toEqual(png(...seen));
  expect(stripPngChunks(png(...seen))).toBeNull();
  expect(stripPngChunks(png(chunk('cICP', '\u0009\u0010\u0000\u0001'), chunk('tEXt', 'x')))).toBeNull();
  // The whole is 51 bytes, so a cut at 30 ends inside the tEXt chunk, which spans bytes 21 to 39.
  expect(stripPngChunks(whole.subarray(0, 30))).toBeNull();
});

test('files stand in the page once they fit, and their fragments stay', async () => {
  const warnings: string[] = [];
  const files: Record<string, string> = {
    'a b.svg': 'svg',
    'big.mp3': 'x'.repeat(50),
    'c.css': 'css',
    'd.woff2': 'font',
  };
  const read = async (path: string) => (path in files ? Buffer.from(files[path]!) : null);
  const maker = createDataUrlMaker(read, (message) => warnings.push(message), { file: 40, page: 70 });
  const html = await embedAssets(
    '<img src="a%20b.svg?v=1#part"><audio src="big.mp3"></audio><img srcset="a%20b.svg 1x, gone.png 2x"><p style="background: url(https://x.example/a.png)"></p><link href="c.css"><style>a { src: url(d.woff2) }</style>',
    maker,
    () => {},
  );
  const svg = `data:image/svg+xml;base64,${btoa('svg')}`;
  expect(html).toContain(`<img src="${svg}#part"><audio src="big.mp3">`);
  expect(html).toContain(`srcset="${svg} 1x, gone.png 2x"`);
  expect(html).toContain('url(https://x.example/a.png)');
  // Two svg copies of 30 characters use 60 of 70, so neither c.css (25) nor d.woff2 (31) fits.
  expect(html).toContain('url(d.woff2)');
  // One for big.mp3, one for the full page; the missing gone.png is silent here.
  expect(warnings).toHaveLength(2);
});
