/*
 * Checks that two copies of the app, each with its own data, can work in one project folder
 * without losing edits or each other's histories. The first test leaves the work to
 * editWithTwoCopies and looks only at what was lost or complained about. The second opens one
 * copy's history at a time, and its calls build on one another: what a list must hold depends on
 * the edits before it.
 */
import { openFileHistory } from './fileHistory.ts';
import { PERSON } from './steps.ts';
import { editWithTwoCopies } from './twoCopies.testkit.ts';
import { cp, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

async function emptyFolder() {
  const base = await mkdtemp(join(tmpdir(), 'two-copies-'));
  onTestFinished(() => rm(base, { recursive: true }));
  return base;
}

test('two copies of the app edit one project, and are killed now and then: no edit that was reported as saved is lost', async () => {
  // Each life of a copy is killed after 10 to 29 saved edits, or sooner once both together have
  // reached 120.
  const { lost, complaints } = await editWithTwoCopies(await emptyFolder(), 120, 30);
  expect({ lost, complaints }).toEqual({ lost: [], complaints: [] });
});

test('each copy of the app finds its own history again, whatever became of the name in the project', async () => {
  const base = await emptyFolder();
  let project = join(base, 'film');
  await mkdir(project);
  await writeFile(join(project, 'index.html'), 'made');
  /** Opens a copy's history, writes once, and tells the labels of all its own steps. */
  const edit = async (copy: string, text: string) => {
    const history = await openFileHistory({ project, root: join(base, copy), onError() {} });
    const write = async () => ({ result: await writeFile(join(project, 'index.html'), text) });
    await history.record(PERSON, { label: text }, ['index.html'], write);
    await history.close();
    return history.list().flatMap(({ who, label }) => (who.kind === 'person' ? [label] : []));
  };
  expect(await edit('one', 'a')).toEqual(['a']);
  expect(await edit('two', 'b')).toEqual(['b']);
  expect(await edit('one', 'c')).toEqual(['a', 'c']);
  await writeFile(join(project, '.vantora/history-id'), '\0\0\0');
  expect(await edit('two', 'd'), 'the name is damaged').toEqual(['b', 'd']);
  const copy = join(base, 'safety copy');
  await cp(project, copy, { recursive: true });
  await rm(project, { recursive: true });
  // The edit helper reads this variable at each call, so from here on both copies open the new
  // folder.
  project = copy;
  expect(await edit('two', 'e'), 'the project comes back from a safety copy').toEqual(['b', 'd', 'e']);
  expect(await edit('one', 'f')).toEqual(['f']);
});
