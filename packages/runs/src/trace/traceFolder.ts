/*
 * Finds the traces in a project's trace folder, newest first, for two uses: pruning old ones and
 * collecting the standing instructions of recent runs. traceWriter.ts prunes before it creates a
 * file and passes a check that protects traces still being written.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject, removeInside } from '@vantora/system/files/insideProject.ts';
import { textOf } from '@vantora/agents/parsers/parser.ts';
import { lstat } from 'node:fs/promises';
import { join } from 'node:path';

import { namesIn, readFirstRecords } from '../sessions/sessionFiles.ts';

/** In the project. Each trace is ID.jsonl, with its pictures in a folder ID. */
export const TRACE_DIR = '.vantora/run-traces';

const kept = { traces: 50, bytes: 200 * 1024 * 1024, ms: 14 * 24 * 60 * 60_000 };
const recentTraces = 10;

/** Newest first. */
async function listTraces(project: Folder) {
  const folder = await insideProject(project, TRACE_DIR).catch(() => undefined);
  if (folder === undefined) return [];
  const found = await Promise.all(
    (await namesIn(folder))
      .filter((name) => name.endsWith('.jsonl'))
      .map(async (name) => {
        // lstat does not follow links, so a linked .jsonl is neither listed, read nor pruned here.
        const facts = await lstat(join(folder, name)).catch(() => undefined);
        const id = name.slice(0, -'.jsonl'.length);
        return facts?.isFile() ? [{ id, file: join(folder, name), bytes: facts.size, at: facts.mtimeMs }] : [];
      }),
  );
  return found.flat().toSorted((a, b) => b.at - a.at);
}

export async function pruneTraces(project: Folder, isOpen: (file: string) => boolean): Promise<void> {
  let bytes = 0;
  for (const [place, trace] of (await listTraces(project)).entries()) {
    // Removed traces count too, so everything older than the first one over the limit goes as
    // well: sizes of 150, 60 and 1 MiB add up to 150, 210 and 211, and only the first stays.
    bytes += trace.bytes;
    const isKept = place < kept.traces && bytes <= kept.bytes && Date.now() - trace.at < kept.ms;
    if (isKept || isOpen(trace.file)) continue;
    // The pictures go first. If that fails, the .jsonl is still there for the next pruning to
    // find.
    for (const name of [trace.id, `${trace.id}.jsonl`]) await removeInside(project, `${TRACE_DIR}/${name}`);
  }
}

/** The standing instructions that the project's recent runs were started with. */
export async function appendedPrompts(project: Folder): Promise<string[]> {
  const texts = await Promise.all(
    (await listTraces(project)).slice(0, recentTraces).map(async ({ file }) => {
      const [{ k, args } = {}] = await readFirstRecords(file).catch(() => []);
      const place = k === 'start' && Array.isArray(args) ? args.indexOf('--append-system-prompt') : -1;
      return place < 0 ? '' : textOf((args as unknown[])[place + 1]);
    }),
  );
  return [...new Set(texts.filter(Boolean))];
}
