/**
 * One copy of the app that edits a project's pages at random, and now and then takes a step back. Run as a process: project,
 * folder of its histories, its name. Each edit that was reported as saved is a line.
 */
import { readInside } from '@vantora/system/files/insideProject.ts';
import { randomInt } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { createProjectWrites } from '../files/projectWrites.ts';
import { createProjectHistories } from './projectHistories.ts';
import { PERSON } from './steps.ts';

const [project, root, name] = process.argv.slice(2) as [string, string, string];
const pages = ['index.html', 'scene.html'];
/** Older words are in the histories alone. */
const wordsPerPage = 8;

const histories = createProjectHistories({ root: () => root, ownerUrl: () => '', onStep: () => undefined });
const writes = createProjectWrites({ historyOf: histories.historyOrNone });

for (let count = 0; ; count++) {
  const path = pages[randomInt(pages.length)]!;
  const before = (await readInside(project, path)).toString('utf8');
  const word = `${name}-${process.pid}-${count}`;
  const words = [...before.split('\n').filter(Boolean), word].slice(-wordsPerPage);
  await wait(randomInt(4)); // what others write meanwhile must not be lost
  const after = `${words.join('\n')}\n`;
  const answer = await writes.write(project, { label: word }, [{ path, before, after }]);
  if (answer.ok) process.stdout.write(`${word}\n`);
  if (randomInt(10) === 0) await (await histories.historyFor(project)).step('undo', PERSON);
}
