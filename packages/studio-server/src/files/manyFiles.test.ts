/*
 * Runs one project of 1100 files through listing, signing and the file history, so that the paths
 * meant for very many files are taken. It then changes and deletes files within a turn, undoes
 * that, and opens the history anew. The order matters: later checks compare with the signature and
 * the list taken before the turn.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { openFileHistory } from '../history/fileHistory.ts';
import { historyStart, PERSON } from '../history/steps.ts';
import { isBig } from './manyFiles.ts';
import { listFiles, readFacts } from './projectFiles.ts';
import { createSignatures } from './signature.ts';

test('a film with very many files is listed, signed, kept and taken back as any other', async () => {
  const base = await mkdtemp(join(tmpdir(), 'many-'));
  onTestFinished(() => rm(base, { recursive: true }));
  const project = join(base, 'film');
  for (let folder = 0; folder < 11; folder++) {
    await mkdir(join(project, `${folder}`), { recursive: true });
    // 11 folders of 100 files make 1100, above the 1000 from which `areMany` holds; the names
    // carry a space and a letter outside ASCII.
    const names = Array.from({ length: 100 }, (_, number) => join(project, `${folder}`, `${number} ä.json`));
    await Promise.all(names.map((name) => writeFile(name, name)));
  }
  await mkdir(join(project, '.git'));
  await writeFile(join(project, '.git/config'), 'theirs');
  await wait(100); // the disk's tick is over
  const signatureOf = createSignatures();

  const signed = await signatureOf(project);
  const files = await listFiles(project);
  expect([files.length, isBig(project)]).toEqual([1100, true]);
  // A record from the list must equal the one read for that file alone.
  expect(files[7]).toEqual(await readFacts(project, files[7]!.path));

  const history = await openFileHistory({ project, root: join(base, 'histories'), onError() {} });
  const turn = await history.beginTurn();
  await writeFile(join(project, '3/5 ä.json'), 'changed');
  await rm(join(project, '4'), { recursive: true });
  const step = await turn.end({ who: { kind: 'agent', name: 'Ada' }, label: 'Tidy up' });
  // One file rewritten and the 100 of folder 4 removed make 101.
  expect(step!.files).toHaveLength(101);
  const now = await listFiles(project);
  expect([now.length, now.find(({ path }) => path === '3/5 ä.json')?.size]).toEqual([1000, 7]);
  expect(await signatureOf(project)).not.toBe(signed);
  expect(await history.step('undo', PERSON)).toMatchObject({ ok: true });
  // Undo writes files anew, yet the signature must come back as it was.
  expect(await signatureOf(project)).toBe(signed);
  await history.close();

  // The second opening uses the same root, so it must find the 1100 files from what was stored
  // there.
  const again = await openFileHistory({ project, root: join(base, 'histories'), onError() {} });
  expect(again.peek(historyStart)!.size).toBe(1100);
  await again.checkpoint();
  expect(again.list()).toHaveLength(2);
  await again.close();
});
