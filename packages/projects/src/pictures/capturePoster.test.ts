import { mkdtemp, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { FilmPage } from '@vantora/studio-server/captures/filmPages.ts';
import { capturePoster } from './capturePoster.ts';
import { withPoster } from './posterRecord.ts';

test('a poster is as old as the film it shows, so a change during its capture asks for another', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-poster-'));
  const began = new Date('2020-01-01');
  // Without fake timers this changes only the date, so the time limit in `capturePoster` still
  // runs on real timers.
  vi.setSystemTime(began);
  onTestFinished(async () => {
    vi.useRealTimers();
    await rm(folder, { recursive: true });
  });
  // It has to be a picture with something in it: a plain one would be skipped at each moment and
  // no poster written.
  const picture = await readFile('dev/films/launch/assets/harbour.webp');
  const posterFile = join(folder, 'poster.jpg');
  await capturePoster({
    address: '',
    size: { width: 640, height: 360 },
    filmPages: {
      async open() {
        // The film opens five seconds after `capturePoster` noted its start. Had the start been
        // noted after the opening, the file would be dated 5000 ms too late and the last check
        // would fail.
        vi.setSystemTime(began.getTime() + 5000);
        return { seconds: 1, pictureAt: async () => picture, close: async () => {} } as unknown as FilmPage;
      },
    },
    posterFile,
    hoverFile: () => join(folder, 'hover.jpg'),
    onPoster: async () => {},
    whenSeen: async () => {},
    signal: new AbortController().signal,
  });
  expect((await stat(posterFile)).mtime).toEqual(began);
});

test('a film that is only heard has no poster, but a length', async () => {
  // All six poster moments get this plain picture, so the outcome is `empty` with 12 seconds and
  // no file is written.
  const black = await sharp({ create: { width: 8, height: 8, channels: 3, background: 'black' } })
    .png()
    .toBuffer();
  const page = { seconds: 12, pictureAt: async () => black, close: async () => {} };
  const outcome = await capturePoster({
    address: '',
    size: { width: 640, height: 360 },
    filmPages: { open: async () => page as unknown as FilmPage },
    posterFile: '',
    hoverFile: () => '',
    onPoster: async () => {},
    whenSeen: async () => {},
    signal: new AbortController().signal,
  });
  // The record starts with an old poster, as for a film that used to show something.
  const before = { path: '/sound', name: 'Sound', openedAt: '', posterPath: '/posters/old' };
  expect(withPoster(before, outcome, 'id', 1)).toMatchObject({ durationSeconds: 12, posterHidden: true });
});
