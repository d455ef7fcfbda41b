import { mkdtemp, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { FilmPage } from '@vantora/studio-server/captures/filmPages.ts';
import { capturePoster } from './capturePoster.ts';

test('a poster is as old as the film it shows, so a change during its capture asks for another', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-poster-'));
  const began = new Date('2020-01-01');
  vi.setSystemTime(began);
  onTestFinished(async () => {
    vi.useRealTimers();
    await rm(folder, { recursive: true });
  });
  const picture = await readFile('dev/films/launch/assets/harbour.webp');
  const posterFile = join(folder, 'poster.jpg');
  await capturePoster({
    address: '',
    size: { width: 640, height: 360 },
    filmPages: {
      async open() {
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
