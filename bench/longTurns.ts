import { readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Workbench } from './workbench.ts';

/** How long the main process works at a stretch, while all others wait for it. `env` is for the app that is watched. */
export async function watchLongTurns(bench: Workbench) {
  const file = join(await bench.place(), 'turns');
  await writeFile(file, '');
  const watch = pathToFileURL(resolve(import.meta.dirname, 'watchTurns.mjs')).href;
  return {
    env: { VANTORA_TURNS: file, NODE_OPTIONS: `--import ${watch}` },
    /** Milliseconds; `began`: a date. */
    async longestSince(began: number): Promise<number> {
      const lines = (await readFile(file, 'utf8')).split('\n').map((line) => line.split(' ').map(Number));
      return Math.max(1, ...lines.flatMap(([at = 0, ms = 0]) => (at >= began ? [ms] : [])));
    },
  };
}
