import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { sideFolder } from './projectFiles.ts';

const isPlainPath = (path: string) => !/^([/\\]|[a-z]:)/i.test(path) && !/(^|[/\\])\.\.?([/\\]|$)/.test(path);
const registry = z.object({ version: z.literal(1), paths: z.array(z.string().min(1).refine(isPlainPath)) });

/** The copy of a recording's words that lies beside it. */
const heardWords = /\.(transcript|heard)\.json$/;

/** What the app lays beside a film by itself, exports and heard words: its history leaves that out, so no undo stops at it. */
export async function ownOutputs(project: Folder): Promise<(path: ProjectPath) => boolean> {
  const renders = await readRenderOutputs(project);
  return (path) => renders.has(path) || heardWords.test(path);
}

/** Whose list was damaged. */
const told = new Set<Folder>();

/** A damaged list counts as none: without it exports become steps, but a project without its history has no undo at all. */
export async function readRenderOutputs(project: Folder): Promise<ReadonlySet<ProjectPath>> {
  const text = await unlessMissing(readInside(project, `${sideFolder}/render-outputs.json`));
  if (!text) return new Set();
  try {
    return new Set(registry.parse(JSON.parse(text.toString('utf8'))).paths);
  } catch (cause) {
    if (!told.has(project)) noteError(new Error('Invalid render output registry.', { cause }), 'renderOutputs');
    told.add(project);
    return new Set();
  }
}

/** Before the file appears, so that it is never part of a step. */
export function noteRenderOutput(project: Folder, path: ProjectPath): Promise<void> {
  const file = `${sideFolder}/render-outputs.json`;
  return withFileLock(join(project, file), async () => {
    await writeJsonInside(project, file, {
      version: 1,
      paths: [...new Set([...(await readRenderOutputs(project)), path])],
    });
  });
}

/** Before the minutes of work, not after them. */
export async function refuseTakenOutput(output: string, format: string): Promise<void> {
  const there = await unlessMissing(stat(output));
  if (!there) return;
  if (format !== 'png' && !there.isFile()) throw new Refusal(`${output} is no file. Name a file for the video.`);
  if (format === 'png' && (!there.isDirectory() || (await readdir(output)).length > 0))
    throw new Refusal(`${output} holds files already. Name a new folder for the pictures.`);
}
