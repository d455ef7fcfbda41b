/*
 * Shows what 20,000 small files cost by putting the same film with and without them through the
 * same work: open, edit, undo, and wait for calm. The page tells the times a person would feel,
 * while /proc tells the processor time and memory of the main process, which ties this to Linux.
 * The watch for long turns has to exist before the app, since the app is started with its
 * environment. One untimed pass over the light film comes first, so the start of the app is not
 * charged to either side.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { Measure } from '../figure.ts';
import { watchLongTurns } from '../longTurns.ts';
import { openFilm } from '../workbench.ts';

const FILES = 20_000;
const PER_FOLDER = 200;
const QUIET_MS = 3000;

async function usageOf(pid: number) {
  const [status, stat] = await Promise.all(['status', 'stat'].map((name) => readFile(`/proc/${pid}/${name}`, 'utf8')));
  // The program's name stands in brackets and may hold spaces, so the split starts after the last
  // closing bracket. The list then begins at the third field of the line, which puts user and
  // system time at 11 and 12.
  const fields = stat!.slice(stat!.lastIndexOf(')') + 2).split(' ');
  // Counted in hundredths of a second.
  return {
    mb: Number(/VmRSS:\s+(\d+)/.exec(status!)![1]) / 1024,
    cpuMs: (Number(fields[11]) + Number(fields[12])) * 10,
  };
}

/** A film with as many small files as a data film or a game has. */
export const measure: Measure = async (bench) => {
  const projects = await bench.films(['Light', 'Heavy']);
  // Makes 100 folders named after their first file, "0", "200" and so on to "19800", and writes at
  // most 200 files at once.
  for (let at = 0; at < FILES; at += PER_FOLDER) {
    const folder = join(projects, 'Heavy/assets', String(at));
    await mkdir(folder, { recursive: true });
    const names = Array.from({ length: PER_FOLDER }, (_, number) => join(folder, `frame-${at + number}.json`));
    await Promise.all(names.map((name) => writeFile(name, JSON.stringify({ name }))));
  }
  const turns = await watchLongTurns(bench);
  const { page, pid } = await bench.openApp({ env: turns.env });

  /** Opens a film, edits it once and takes that back; until the main process has nothing left to do. */
  async function work(name: string) {
    const before = await usageOf(pid);
    const began = Date.now();
    const { paintedMs } = await openFilm(page, name);
    // Runs in the page, so the trips between bench and page stay out of both times. The pause lets
    // work that follows the edit settle before the undo is timed.
    const told = await page.evaluate<{ editMs: number; undoMs: number }>(`(async () => {
      const project = ${JSON.stringify(join(projects, name))};
      const timed = async (act) => {
        const began = performance.now();
        await act();
        return performance.now() - began;
      };
      const body = JSON.stringify({ label: 'Note', files: [{ path: 'notes.txt', before: null, after: 'A note' }] });
      const asked = { method: 'POST', headers: { 'content-type': 'application/json' }, body };
      const editMs = await timed(() => fetch('/api/projects/${projectIdOf(join(projects, name))}/write', asked));
      await new Promise((settle) => setTimeout(settle, ${QUIET_MS}));
      const undoMs = await timed(() => desktop.agent.stepHistory(project, 'undo'));
      return { editMs, undoMs };
    })()`);
    let now = await usageOf(pid);
    let mostMb = now.mb;
    // Ends when a stretch of 3 s costs at most 100 ms of processor time. With 900 ms before, 1400
    // after the undo and 1450 one wait later, the first gap of 500 goes on and the second of 50
    // stops.
    for (let quiet = before; now.cpuMs - quiet.cpuMs > 100; now = await usageOf(pid)) {
      quiet = now;
      mostMb = Math.max(mostMb, now.mb);
      await page.waitForTimeout(QUIET_MS);
    }
    await page.getByRole('button', { name: 'Home' }).first().click();
    const turnMs = await turns.longestSince(began);
    return { paintedMs, cpuMs: now.cpuMs - before.cpuMs, turnMs, mostMb, ...told };
  }
  await work('Light');
  const [light, heavy] = [await work('Light'), await work('Heavy')];
  const beside = 'the same film without them';
  // A row without a goal gets no such key at all, because spreading undefined adds nothing.
  const row = (what: string, key: keyof typeof heavy, unit: 'ms' | 'MB', goal?: number) => ({
    what: `20,000 files: ${what}`,
    unit,
    value: heavy[key],
    reference: light[key],
    beside,
    ...(goal && { goal }),
  });
  return [
    row('first picture', 'paintedMs', 'ms'),
    row('first edit', 'editMs', 'ms'),
    row('undo', 'undoMs', 'ms', 50),
    row('longest turn of the main process', 'turnMs', 'ms', 50),
    row('work of the main process', 'cpuMs', 'ms'),
    row('its memory', 'mostMb', 'MB', 400),
  ];
};
