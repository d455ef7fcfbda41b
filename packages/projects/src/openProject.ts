import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { openStep } from '@vantora/system/reports/openStep.ts';
import { unreadable } from '@vantora/system/files/unreadable.ts';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';

import type { Recents } from './list/recents.ts';
import { readFolderManifest, type ProjectManifest } from './manifest.ts';
import { moveNestedFilesUp } from './moving/moveNestedFilesUp.ts';
import { NotAProject, homeProjectMessage } from './notAProject.ts';

export interface OpenParts {
  recents: Pick<Recents, 'find' | 'touch'>;
  /** Somebody works in the project: its files must stay where they are. */
  isBusy: (path: string) => boolean;
  /** What the composition needs before it is shown; a failure fails the opening. */
  repair?: (path: string) => Promise<void>;
}

export interface ProjectOpening {
  manifest: ProjectManifest;
  /** The sub-folder whose files are back in place. */
  movedUp?: string;
}

/** A disk that sleeps takes a while to spin up. */
const wakesWithinMs = 20_000;

/** Opens a project of the list and puts right what can be put right without asking. */
export async function openProject(path: string, { recents, isBusy, repair }: OpenParts): Promise<ProjectOpening> {
  const mayMove = async () => !isBusy(path) && (await recents.find(path)) !== undefined;
  try {
    await answerFrom("project's folder", () => stat(path), wakesWithinMs);
    const opening = await openStep('manifest_ms', () => readOrMoveUp(path, mayMove));
    await openStep('repair_ms', () => repair?.(path));
    const known = await recents.find(path);
    // A name given in Home holds; the folder follows it when it can.
    const name = known?.name ?? basename(path);
    await openStep('recents_ms', () => recents.touch({ path, name, openedAt: new Date().toISOString() }));
    return opening;
  } catch (failure) {
    throw homeProjectMessage(unreadable(path, failure));
  }
}

async function readOrMoveUp(path: string, mayMove: () => Promise<boolean>): Promise<ProjectOpening> {
  try {
    return { manifest: await readFolderManifest(path) };
  } catch (failure) {
    const inner = failure instanceof NotAProject ? failure.inner : undefined;
    if (!inner || !(await moveNestedFilesUp(path, inner, mayMove))) throw failure;
    return { manifest: await readFolderManifest(path), movedUp: basename(inner) };
  }
}
