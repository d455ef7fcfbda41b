/*
 * Reads a project's step log once and answers from that copy, so later steps do not appear. A
 * project without a history gives an empty list, and its blobs cannot be read.
 */
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { findHistory } from './historyFolder.ts';
import { readStepLog } from './stepLog.ts';
import { stateAt, undoneSteps, type StepLog } from './steps.ts';

const hashPattern = /^[\da-f]{64}$/;

/** A look at a project's history that takes it from nobody; what was written last may be missing. */
export async function readFileHistory(root: Folder, project: Folder) {
  const found = await findHistory(root, project);
  const empty: StepLog = { baseline: new Map(), steps: [] };
  const kept = found && (await readStepLog(join(found.home, 'log.jsonl'), () => undefined));
  const log = kept?.log ?? empty;
  const undone = undoneSteps(log.steps);

  return {
    // The mark goes on a copy, so the steps that `stateAt` works from stay as they were read.
    list: (): HistoryStep[] => log.steps.map((step) => (undone.has(step.id) ? { ...step, undone: true } : step)),
    peek: (point: string): ReadonlyMap<ProjectPath, string> | undefined => stateAt(log, point),
    async readBlob(hash: string): Promise<Buffer> {
      // The pattern is tested before a path is built, so only 64 lowercase hex digits reach the
      // disk. A hash starting with `ab` is sought in `blobs/ab`, then in `aside`.
      if (found && hashPattern.test(hash))
        for (const place of [join('blobs', hash.slice(0, 2)), 'aside']) {
          const bytes = await unlessMissing(readFile(join(found.home, place, hash)));
          if (bytes) return bytes;
        }
      throw new Error('That is not a history blob.');
    },
  };
}
