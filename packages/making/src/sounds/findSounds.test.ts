/*
 * Runs the search for sounds against a local service that can be ordered to refuse, and checks
 * files, credits and answers. One house serves all tests, while bench gives each its own project
 * folder and its own memory of shut libraries. Orders for trouble have to be placed before the
 * search that should meet them. The last test needs no house: it ranks a list by itself.
 */
import type { Access } from '@vantora/account/access.ts';
import { cp, mkdir, mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { findSounds } from './findSounds.ts';
import { createShutLibraries, rankOpenSounds } from './openSounds.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
// Vitest would call a function returned from beforeAll as a teardown, so void keeps the result of
// the assignment out.
beforeAll(async () => void (house = await openHouse()));
afterAll(() => house.close());

/**
 * New shut libraries each time, or a library that refused in one test would be left out of the
 * next one's search.
 */
async function bench() {
  const project = await mkdtemp(join(tmpdir(), 'vna-sounds-'));
  onTestFinished(() => rm(project, { recursive: true, force: true }));
  const { address } = house;
  const access: Access = {
    token: 'test',
    owner: 'ada',
    named: null,
    zentrik: address,
    zentrikApi: address,
    snipfoldApi: address,
  };
  const parts = {
    access: async () => access,
    serviceAddress: async () => address,
    open: { address, shut: createShutLibraries() },
    // Copies over a file of the same name and answers that it is new, even when the same sound
    // comes twice.
    async importSound(file: string, name: string) {
      const path = `assets/sfx/${name}`;
      await mkdir(dirname(join(project, path)), { recursive: true });
      await cp(file, join(project, path));
      return { path, existing: false };
    },
  };
  const find = (query: string, limit = 1) =>
    findSounds(project, { query, limit, type: 'sound_effects' }, parts, new AbortController().signal);
  return { project, find };
}
const order = (what: object) => fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(what) });

test('sounds come with their loudest moment, are never heard for words, and name whom their licence asks for', async () => {
  const { find, project } = await bench();
  // The first answer is a 503, yet sounds are expected below: the search has to outlast one
  // refusal.
  await order({ path: '/v3/audio/sounds', how: 'refuse', status: 503 });
  const { found } = await find('door / slam', 2);
  // The slash of the query is gone from both file names, and the loudest moment may be off by less
  // than 0.05 seconds.
  expect(found).toMatchObject([
    { path: 'assets/sfx/door slam.mp3', seconds: 2, loudestAt: expect.closeTo(0.5, 1) },
    { path: 'assets/sfx/door slam 2.mp3', credit: expect.stringContaining('Ada Holm') },
  ]);
  // One entry for each of the two sounds.
  expect(Object.keys(JSON.parse(await readFile(join(project, '.vantora/non-speech.json'), 'utf8')))).toHaveLength(2);
  // The same two sounds come a second time, which must not write a second credit line.
  await find('door / slam', 2);
  const credits = (await readFile(join(project, 'assets/sfx/CREDITS.md'), 'utf8'))
    .split('\n')
    .filter((line) => line.startsWith('- '));
  expect(credits).toEqual([
    '- `assets/sfx/door slam 2.mp3`: "door / slam 2" by Ada Holm, licensed under CC BY 4.0. Source: https://sounds.example/1',
  ]);
});

// A row without `how` orders no trouble, and one without `query` looks for 'door'. `why` is taken
// out so that `trouble` holds just what the order needs.
test.each([
  { why: 'nothing fits', query: 'nothing', says: 'No sound matches' },
  { why: 'the sign-in is turned away', how: 'refuse', status: 403, says: 'turned the sign-in away (403)' },
  { why: 'the service stays busy', how: 'refuse', status: 503, times: 2, says: 'is busy' },
])('$why: the answer says so', async ({ query = 'door', says, why: _, ...trouble }) => {
  const { find } = await bench();
  if (trouble.how) await order({ path: '/v3/audio/sounds', ...trouble });
  expect(await find(query)).toEqual({ found: [], answer: expect.stringContaining(says) });
});

test('what the maker has no sound for comes from the open libraries, and one that is turned away from the next of them', async () => {
  const { find } = await bench();
  // One 429 turns the first download away, so the owl must come from a spare of another library.
  await order({ path: '/open-sounds/freesound', how: 'refuse', status: 429, times: 1 });
  const { found } = await find('nothing but an owl');
  expect(found).toMatchObject([{ path: 'assets/sfx/Owl at night.mp3', credit: expect.stringContaining('Nils Vik') }]);
});

test('of open sounds the short and free ones come first, and none that would be read out or is no sound of the web', () => {
  // At 3000 ms it is below the 4000 that cost nothing, so each entry differs from it just in what
  // is tested.
  const sound = { id: 'a', url: 'https://x.test/a.mp3', filetype: 'mp3', duration: 3000, license: 'cc0', source: 'x' };
  const offered = rankOpenSounds([
    { ...sound, id: 'named and long', duration: 10_000, license: 'by' },
    { ...sound, id: 'free' },
    { ...sound, id: 'at the limit', duration: 15_000 },
    { ...sound, id: 'too long', duration: 15_001 },
    { ...sound, id: 'a word', category: 'pronunciation' },
    { ...sound, id: 'not free', license: 'by-nc' },
    { ...sound, id: 'damaged', license: null },
    { ...sound, id: 'of this computer', url: 'https://127.0.0.1/a.mp3' },
  ]);
  // Scores add place, seconds beyond four and 2 for a name: 'free' has 1, 'named and long' 0 + 6 +
  // 2 = 8, 'at the limit' 2 + 11 = 13. 15,000 ms still passes, 15,001 does not.
  expect(offered.map(({ name }) => name)).toEqual(['free', 'named and long', 'at the limit']);
});
