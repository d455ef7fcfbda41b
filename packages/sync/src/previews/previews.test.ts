/*
 * Tests the card pictures from both ends: made from a film's poster and uploaded, then fetched for
 * a card, and the verdicts on whether a film from the cloud showed its first picture. The upload
 * goes to a locally opened service, and the downloads come from a small HTTP server on the
 * loopback address. The picture files lie in a temporary folder that is removed at the end.
 */
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { cardPreviewImage, previewForCard, uploadCardPreview } from './cardPreview.ts';
import { previewChecks } from './previewChecks.ts';

const folder = mkdtempSync(join(tmpdir(), 'previews-'));
const house = await openHouse();
afterAll(async () => {
  await house.close();
  rmSync(folder, { recursive: true });
});

const drawn = async (width: number, height: number) =>
  (await openPicture({ create: { width, height, channels: 4, background: '#0000' } })).png().toBuffer();

test('a card gets the film’s poster, small and on white, unless that is older than the film', async () => {
  const poster = join(folder, 'poster.jpg');
  writeFileSync(poster, await drawn(1920, 1080));
  // `utimesSync` takes seconds while the film's time is in milliseconds, so the poster dates from
  // 2,000,000. A film edited at 1,999,000 is older and gets the picture; one edited at 2,001,000
  // gets null.
  utimesSync(poster, 2000, 2000);
  const image = await cardPreviewImage(poster, 1_999_000);
  const { data, info } = await (await openPicture(image!)).raw().toBuffer({ resolveWithObject: true });
  // 1920 by 1080 shrinks to a quarter, 480 by 270. The drawn picture is fully transparent, so a
  // first byte of 255 shows that white was laid beneath it.
  expect([info.width, info.height, data[0]]).toEqual([480, 270, 255]);
  expect([await cardPreviewImage(poster, 2_001_000), await cardPreviewImage(poster, undefined)]).toEqual([null, null]);
  expect(await cardPreviewImage(join(folder, 'none.jpg'), 1)).toBeNull();

  const id = await uploadCardPreview(async () => house.access(), 'home', image!);
  expect(id).toEqual(expect.any(String));
});

test('a card shows no picture that is late, large or something else', async () => {
  // Three leading JPEG bytes and 262,141 zeros make exactly 262,144 bytes, which is 256 KiB and
  // still accepted. The '/large' answer is twice that and is refused.
  const jpeg = Buffer.concat([Buffer.from('ffd8ff', 'hex'), Buffer.alloc(262_141)]);
  const server = createServer(({ url }, answer) => {
    answer.end(url === '/large' ? Buffer.concat([jpeg, jpeg]) : url === '/png' ? Buffer.from('89504e47', 'hex') : jpeg);
  });
  await new Promise<void>((settle) => server.listen(0, '127.0.0.1', settle));
  const preview = (path: string, inMs = 60_000) =>
    previewForCard({
      url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/${path}`,
      expiresAt: new Date(Date.now() + inMs).toISOString(),
      version: '1',
    });
  expect(await preview('jpeg')).toMatchObject({
    url: `data:image/jpeg;base64,${jpeg.toString('base64')}`,
    version: '1',
  });
  // An expired address and a missing preview both give null, while wrong content rejects.
  expect([await preview('jpeg', 0), await previewForCard(null)]).toEqual([null, null]);
  for (const path of ['large', 'png']) await expect(preview(path)).rejects.toThrow();
  server.close();
});

// Events count only from 'opening' on, so the 'painted' ahead of it in the first row changes
// nothing. A stall is not final: a later 'painted' still passes, but a second 'opening' after it
// fails.
test.each<{ events: Parameters<ReturnType<typeof previewChecks>['heard']>[0][]; verdict: string }>([
  { events: ['painted', 'opening', 'painted'], verdict: 'pass' },
  { events: ['opening', 'stalled', 'painted'], verdict: 'pass' },
  { events: ['opening', 'failed'], verdict: 'fail' },
  { events: ['opening', 'stalled', 'opening'], verdict: 'fail' },
  { events: ['opening', 'opening'], verdict: 'unknown' },
  { events: [], verdict: 'unknown' },
])('a film from the cloud that tells $events when it is opened: $verdict', ({ events, verdict }) => {
  const checks = previewChecks();
  const told: string[] = [];
  checks.installed('/films/boat', (one) => told.push(one));
  checks.heard('opening');
  checks.opened('/films/other');
  checks.opened('/films/boat');
  for (const event of events) checks.heard(event);
  // Gives a verdict to a watch that is still open. One that has ended is not told again, so `told`
  // holds exactly one entry.
  checks.flush();
  expect(told).toEqual([verdict]);
});

test('of many films that nobody opens the oldest are given up', () => {
  const checks = previewChecks();
  const told: string[] = [];
  // Twenty may wait, so the twenty-first installation pushes out film 0 alone.
  for (let at = 0; at < 21; at++) checks.installed(`/films/${at}`, () => told.push(`${at}`));
  expect(told).toEqual(['0']);
});
