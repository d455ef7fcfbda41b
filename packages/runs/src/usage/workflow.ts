import type { Folder } from '@vantora/studio-contracts/units.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import { readPicks } from '@vantora/agents/skills/skillPicks.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';

type Workflow = 'edit-footage' | 'podcast-edit' | 'reference-video';

/** The guided way of working that a project is in. */
async function workflowOf(
  project: Folder,
  markedAs?: (project: Folder) => Promise<string | undefined>,
): Promise<Workflow | undefined> {
  if ((await markedAs?.(project)) === 'edit-footage') return 'edit-footage';
  if ((await stat(join(project, 'podcast')).catch(() => undefined))?.isDirectory()) return 'podcast-edit';
  return (await readPicks(project))['workflow:viral-clone'] ? 'reference-video' : undefined;
}

/** It reads files, and a figure is not worth waiting long for. */
export async function workflowField(...asked: Parameters<typeof workflowOf>): Promise<{ workflow?: Workflow }> {
  return { workflow: await answerWithin(workflowOf(...asked), 1000) };
}
