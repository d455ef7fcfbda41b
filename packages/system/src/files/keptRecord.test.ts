/*
 * Damages records on disk and checks what the reading functions answer, what they leave in the
 * folder and what they report. A good copy takes the place of a damaged record; without one, the
 * answer is the empty value or what the caller makes anew. Links in a project's `.vantora` folder
 * count as no record at all.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { hearReports } from '../reports/record.ts';
import { damagedRecord, readKept, readKeptNow, writeKept } from './keptRecord.ts';

let folder: string;
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'kept-'))));
afterEach(() => rm(folder, { recursive: true }));

const choice = { engine: 'claude', pinned: ['boat'] };

test.each([
  { damage: '', why: 'empty' },
  { damage: '{"engine": "cla', why: 'cut off' },
  { damage: '\0\0\0\0', why: 'zeros, as after a power cut' },
  { damage: 'null', why: 'another thing' },
])('a record that is $why is set aside and told, and its copy takes its place', async ({ damage }) => {
  const told: unknown[] = [];
  const stop = hearReports((record) => {
    if (record.kind === 'error' && record.place === damagedRecord) told.push((record.error as Error).message);
  });
  onTestFinished(stop);
  told.length = 0;
  const file = join(folder, 'agents.json');
  await writeKept(file, choice);
  await writeFile(file, damage);
  // Both reads may find the damage, but the second looks again once it holds the lock and finds
  // the record restored. So there is one file set aside and one report, not two.
  expect(await Promise.all([readKept(file, {}), readKept(file, {})])).toEqual([choice, choice]);
  const [aside, ...others] = (await readdir(folder)).filter((name) => name.includes('damaged'));
  expect([await readFile(join(folder, aside!), 'utf8'), others]).toEqual([damage, []]);
  expect(told).toEqual([
    `agents.json was damaged. Its last good copy is in use again; the damaged file is kept as ${aside}.`,
  ]);

  await writeFile(file, damage);
  await writeFile(`${file}.last`, damage);
  expect(readKeptNow(file, {})).toEqual({});
  // The call before has moved the damaged file away, and for a missing file `readKept` answers
  // `{}` without asking `anew`.
  await writeFile(file, damage);
  expect(await readKept(file, {}, async (left): Promise<object> => ({ left }))).toEqual({ left: damage });
  // No `anew` is given this time, so the answer shows that the made value was written down.
  expect(await readKept(file, {})).toEqual({ left: damage });
});

test('the record of a project from elsewhere is never read or written through a link', async () => {
  await mkdir(join(folder, 'film/.vantora'), { recursive: true });
  await writeFile(join(folder, 'mine'), 'mine');
  for (const name of ['chats.json', 'chats.json.last'])
    await symlink(join(folder, 'mine'), join(folder, 'film/.vantora', name));
  expect(await readKept(join(folder, 'film/.vantora/chats.json'), {})).toEqual({});
  // The record's link is replaced by a file; the copy's link is not followed, and that failure is
  // passed over.
  await writeKept(join(folder, 'film/.vantora/chats.json'), choice);
  expect(await readFile(join(folder, 'mine'), 'utf8')).toBe('mine');
  expect(await readKept(join(folder, 'film/.vantora/chats.json'), {})).toEqual(choice);
});
