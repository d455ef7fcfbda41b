/*
 * Takes a ledger in a temporary folder through recording, repeating, looking up and moving a
 * project, to show that entries follow their project and are not handed to another.
 */
import { mkdir, mkdtemp, readFile, realpath, rename, rm, stat, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createSessionLedger } from './sessionLedger.ts';

test('a project keeps its recordings when it moves, and gets no others', async () => {
  // The ledger stores true paths, and the temporary folder may itself be reached through a link.
  const home = await realpath(await mkdtemp(join(tmpdir(), 'vna-ledger-')));
  onTestFinished(() => rm(home, { recursive: true }));
  const at = (path: string) => join(home, path);
  for (const folder of ['Talk/Cards', 'Other', 'Card']) await mkdir(at(folder), { recursive: true });
  const file = at('sessions.json');
  const { find, follow, recordOriginals, recordSession } = createSessionLedger(file);

  await recordSession(at('Talk'), at('Card'), ['a.mp4']);
  await recordSession(at('Talk'), at('Talk/Cards'));
  await recordOriginals(at('Talk'), at('Talk/Cards'), [at('Talk/Cards/b.mp4')]);
  // An unchanged modification time, in nanoseconds, shows that recording the same session again
  // writes nothing.
  const { mtimeNs } = await stat(file, { bigint: true });
  await recordSession(at('Talk'), at('Card'), ['a.mp4']);
  expect((await stat(file, { bigint: true })).mtimeNs).toBe(mtimeNs);
  expect(await find(at('Other'), at('Card'))).toBeUndefined();

  await rename(at('Talk'), at('Moved'));
  await symlink(home, at('Link'), 'junction');
  // Both places are given through the link, and the old one is already gone, so it can be resolved
  // only by the folder around it.
  await follow(at('Link/Talk'), at('Link/Moved'));
  expect(await find(at('Moved'), at('Card'))).toMatchObject({ only: ['a.mp4'] });
  expect(await find(at('Moved'), at('Moved/Cards'))).toMatchObject({ originals: [{ path: at('Moved/Cards/b.mp4') }] });
  expect(await readFile(file, 'utf8')).not.toContain(at('Talk'));
});
