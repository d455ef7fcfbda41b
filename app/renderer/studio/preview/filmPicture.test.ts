import { afterEach, expect, test, vi } from 'vitest';
import type { Player } from '../../player/player.ts';
import { createFilmPicture } from './filmPicture.ts';

afterEach(() => void vi.unstubAllGlobals());

// A page that is older than the text would keep a change between both from ever being shown.
test('a film is loaded anew only once its text has been read', async () => {
  const happened: string[] = [];
  vi.stubGlobal('fetch', async () => {
    await new Promise((later) => setTimeout(later));
    happened.push('read');
    return new Response(null, { status: 404 });
  });
  const player = { on: () => {}, onLoad: () => {}, dropNext: () => {} } as unknown as Player;
  createFilmPicture({ projectId: 'film', player, loadAnew: () => happened.push('loaded') }).reload();
  await expect.poll(() => happened).toHaveLength(2);
  expect(happened).toEqual(['read', 'loaded']);
});
