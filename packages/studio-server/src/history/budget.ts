import type { ContentStore } from './contentStore.ts';
import type { Recorder } from './recorder.ts';
import type { LogFile } from './stepLog.ts';
import { historyStart, stateAt, type StepLog } from './steps.ts';

export interface BudgetParts {
  log: StepLog;
  logFile: LogFile;
  contents: ContentStore;
  recorder: Recorder;
  budgetBytes: number;
}

/** Forgets the oldest steps until the kept contents fit. The starting copy moves forward with them. */
export async function keepWithinBudget({ log, logFile, contents, recorder, budgetBytes }: BudgetParts): Promise<void> {
  if (contents.bytes() <= budgetBytes) return;
  let dropped = false;
  // What the project holds now is needed however few steps are left.
  const present = new Set([...recorder.seen.values()].map(({ hash }) => hash));
  const presentBytes = [...present].reduce((sum, hash) => sum + contents.bytesOf(hash), 0);
  const isOver = () => contents.bytes() - presentBytes > budgetBytes;
  while (isOver()) {
    await contents.retain(neededBy(log, recorder));
    if (!isOver() || !log.steps.length || log.steps[0]!.pinned) break;
    const [oldest] = log.steps;
    log.baseline = stateAt(log, oldest!.id) ?? stateAt(log, historyStart)!;
    log.steps.shift();
    // An undo whose step is gone counts as a change of its own.
    for (const [at, step] of log.steps.entries())
      if (step.undoes === oldest!.id) {
        const { undoes: _, ...rest } = step;
        log.steps[at] = rest;
      }
    dropped = true;
  }
  if (dropped) await logFile.rewrite();
}

function neededBy({ baseline, steps }: StepLog, { seen, outside, turns }: Recorder): Set<string> {
  const needed = new Set([...baseline.values(), ...[...seen.values()].map(({ hash }) => hash)]);
  const changes = [
    ...steps.flatMap(({ files }) => files),
    ...[outside, ...turns].flatMap(({ changes: pending }) => [...pending.values()]),
  ];
  for (const { before, after } of changes) {
    if (before !== null) needed.add(before);
    if (after !== null) needed.add(after);
  }
  return needed;
}
