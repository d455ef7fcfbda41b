import type { ContentStore } from './contentStore.ts';
import { filesOfSteps, type Recorder } from './recorder.ts';
import type { LogFile } from './stepLog.ts';
import { stateAt, type StepLog } from './steps.ts';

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
    if (!isOver() || !forgetOldest(log)) break;
    dropped = true;
  }
  if (dropped) await logFile.rewrite();
}

/** A pinned step stays, and so does the project as it was right after it. */
function forgetOldest(log: StepLog): boolean {
  const at = log.steps.findIndex(({ pinned }) => !pinned);
  const [oldest, next] = at < 0 ? [] : log.steps.slice(at, at + 2);
  if (!oldest || (at > 0 && !next)) return false;
  if (at === 0) log.baseline = stateAt(log, oldest.id)!;
  // Behind a pinned one it becomes part of the step after it.
  const files = at === 0 || !next ? [] : filesOfSteps([oldest, next]);
  log.steps.splice(at, at === 0 ? 1 : 2, ...(files.length ? [{ ...next!, files }] : []));
  // An undo whose step is gone counts as a change of its own.
  for (const [place, step] of log.steps.entries())
    if (step.undoes === oldest.id) {
      const { undoes: _, ...rest } = step;
      log.steps[place] = rest;
    }
  return true;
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
