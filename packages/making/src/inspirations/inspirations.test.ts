/*
 * Runs the store of inspirations on a real temporary folder and checks both its answers and the
 * files it leaves. `openStore` gives a test that folder and `launch`, which makes a new store over
 * it as a restart of the app would: what was removed is no longer remembered, and the sweep runs
 * again. `told` collects the lists passed to `changed`.
 */
import type { SavedInspirations } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { createInspirations } from './inspirations.ts';

/**
 * The title `numbered` expected below is the name of this file without its ending.
 */
const video = 'dev/films/frames/assets/numbered.mp4';

async function openStore() {
  const folder = await mkdtemp(join(tmpdir(), 'inspirations-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  const told: SavedInspirations[] = [];
  const launch = () =>
    createInspirations({
      folder,
      changed: (list) => told.push(list),
      importClip: async () => undefined,
      signal: new AbortController().signal,
    });
  // Leaves out the list and whatever has a name that begins like it. Sorted, because `readdir`
  // promises no order.
  const names = async () => (await readdir(folder)).filter((name) => !name.startsWith('list.json')).toSorted();
  return { folder, launch, names, told };
}

const picture = async () =>
  `data:image/png;base64,${(
    await sharp({ create: { width: 32, height: 18, channels: 3, background: 'teal' } })
      .png()
      .toBuffer()
  ).toString('base64')}`;

test('a removed video comes back whole, and what nobody wants back is gone with the next launch', async () => {
  const { launch, names } = await openStore();
  const first = launch();
  const kept = await first.save({ source: 'upload', file: video, folders: ['Boats'] });
  expect(kept).toMatchObject({ title: 'numbered', folders: ['Boats'], clip: `/inspirations/${kept.id}/clip` });
  // `remove` answers the public view, without `posterType` and `content`; the store puts back the
  // full record that it remembers.
  expect(await first.putBack(await first.remove(kept.id))).toEqual(kept);
  expect(await first.save({ source: 'upload', file: video })).toEqual({ ...kept, already: true });

  // A second store on the same folder knows just what the first has written to the disk.
  const second = launch();
  expect((await second.list()).inspirations).toEqual([kept]);
  expect(await second.filesOf(kept.id)).toEqual({
    poster: { file: expect.any(String), type: 'image/webp' },
    clip: expect.any(String),
  });
  await second.remove(kept.id);
  // The files outlast the removal, since it can be taken back until the app ends.
  expect(await names()).toEqual([`${kept.id}.mp4`, `${kept.id}.poster`]);
  // `save` waits for the sweep of its launch, so the folder can be looked at right after it. A
  // moment without a poster adds no files of its own.
  await launch().save({ source: 'moment', moment: { id: 'm1', name: 'Side B' } });
  expect(await names()).toEqual([]);
});

test('what a later version has saved keeps its files', async () => {
  const { folder, launch, names } = await openStore();
  // `song` is no known source, so the row can't be read as a record, but its id still protects its
  // files.
  const later = { id: 'b2f4b1de-8a35-4f0e-9d0a-6d1f3a3c9d11', source: 'song', title: 'Side C' };
  await writeFile(join(folder, 'list.json'), JSON.stringify({ inspirations: [later], folders: [] }));
  // The sweep goes by names alone, so an empty file will do.
  await writeFile(join(folder, `${later.id}.mp4`), '');
  await launch().save({ source: 'moment', moment: { id: 'm1' } });
  expect(await names()).toEqual([`${later.id}.mp4`]);
});

test('two saves of one link at once, however it was shared, are one', async () => {
  const { launch, told } = await openStore();
  const store = launch();
  const links = ['https://www.films.invalid/watch/?v=boat&utm_source=x', 'https://films.invalid/watch?si=9&v=boat'];
  const saved = await Promise.all(links.map((url) => store.save({ source: 'link', url })));
  expect(new Set(saved.map(({ id }) => id)).size).toBe(1);
  expect(saved.filter(({ already }) => already)).toHaveLength(1);
  // The save that finds the other there changes nothing, so the list is told once.
  expect(told).toHaveLength(1);
  await expect(store.save({ source: 'link', url: 'http://127.0.0.1/secret' })).rejects.toThrow('no link to a video');
});

test('only pixels become a poster', async () => {
  const { launch } = await openStore();
  const store = launch();
  const save = async (id: string, poster: string) =>
    (await store.save({ source: 'moment', moment: { id }, poster })).poster;
  // The save itself succeeds; an empty poster means that the picture was not taken.
  expect(
    await save(
      'drawn',
      `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')}`,
    ),
  ).toBe('');
  // Called a PNG by its type, but its content is none.
  expect(await save('page', 'data:image/png,<script>alert(1)</script>')).toBe('');
  expect(await save('elsewhere', 'http://127.0.0.1/poster.png')).toBe('');
  expect(await save('picture', await picture())).toMatch(/^\/inspirations\/[\w-]+\/poster$/);
});

test('folders are renamed, joined, deleted and brought back with all that lay in them', async () => {
  const { launch } = await openStore();
  const store = launch();
  const { id } = await store.save({ source: 'moment', moment: { id: 'm1' }, folders: [' Boats ', 'Maps'] });
  const moved = await store.file({ id }, 'Ferries', 'Boats');
  // The folders before the move, with the blanks around `Boats` gone.
  expect(moved).toMatchObject({ was: ['Boats', 'Maps'] });
  const state = async () => {
    const { folders, inspirations } = await store.list();
    return [folders, inspirations[0]!.folders];
  };
  // Now the list is `['Boats', 'Maps', 'Ferries']` and the record lies in `['Maps', 'Ferries']`,
  // so the rename joins two folders in both.
  await store.renameFolder('Maps', 'Ferries');
  expect(await state()).toEqual([['Boats', 'Ferries'], ['Ferries']]);
  const deleted = await store.deleteFolder('Ferries');
  expect(await state()).toEqual([['Boats'], []]);
  // `deleted` carries place 1 and the id of the record, enough to bring back both the order and
  // what lay inside.
  await store.restoreFolder(deleted);
  expect(await state()).toEqual([['Boats', 'Ferries'], ['Ferries']]);
  await expect(store.renameFolder('Boats', '  ')).rejects.toThrow("A name can't be empty.");
});
