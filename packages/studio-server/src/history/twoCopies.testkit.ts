import { readLines } from '@vantora/system/process/readLines.ts';
import { startChild } from '@vantora/system/process/startChild.ts';
import { randomInt } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'rolldown';
import { readFileHistory } from './readHistory.ts';

const source = fileURLToPath(new URL('copyAtWork.testkit.ts', import.meta.url));
const pages = ['index.html', 'scene.html'];

/**
 * Two copies of the app, each with its own data, edit one project until so many edits were reported as saved; now and then
 * one of them is killed and started again. Answers the edits that are neither in the film nor in a history.
 */
export async function editWithTwoCopies(base: string, edits: number, livesFor = 150) {
  const project = join(base, 'film');
  await mkdir(project, { recursive: true });
  // Bundled once: it starts again and again.
  const program = join(base, 'copyAtWork.mjs');
  await build({ input: source, platform: 'node', logLevel: 'warn', output: { file: program, codeSplitting: false } });
  for (const page of pages) await writeFile(join(project, page), '');
  const saved: string[] = [];
  const complaints: string[] = [];
  let kills = 0;

  async function keepRunning(name: string) {
    while (saved.length < edits) {
      const args = [program, project, join(base, name), name];
      const child = startChild(process.execPath, args);
      let left = randomInt(10, livesFor);
      let isDying = false;
      readLines(child.stdout, (word) => {
        saved.push(word);
        if (isDying || (--left > 0 && saved.length < edits)) return;
        isDying = true;
        kills++;
        // In the middle of a later edit, or of a step back.
        setTimeout(() => process.kill(child.pid()!, 'SIGKILL'), randomInt(30));
      });
      readLines(child.stderr!, (line) => complaints.push(line));
      await child.ended;
    }
  }
  await Promise.all([keepRunning('one'), keepRunning('two')]);

  const kept = new Set<string>();
  const note = (text: string) => text.split('\n').forEach((word) => kept.add(word));
  for (const page of pages) note(await readFile(join(project, page), 'utf8'));
  const inFilm = kept.size;
  const steps: number[] = [];
  for (const name of ['one', 'two']) {
    const history = await readFileHistory(join(base, name), project);
    const hashes = new Set(
      history.list().flatMap(({ files }) => files.flatMap(({ before, after }) => [before, after])),
    );
    steps.push(history.list().length);
    for (const hash of hashes) if (hash) note((await history.readBlob(hash)).toString('utf8'));
  }
  return { saved: saved.length, lost: saved.filter((word) => !kept.has(word)), kills, inFilm, steps, complaints };
}

// `node --import tsx twoCopies.testkit.ts FOLDER EDITS` for a long run.
if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const { complaints, lost, ...told } = await editWithTwoCopies(process.argv[2]!, Number(process.argv[3]));
  console.log(
    { ...told, lost: lost.length, complaints: complaints.length },
    complaints.slice(0, 20),
    lost.slice(0, 10),
  );
}
