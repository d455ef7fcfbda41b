import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { appendJsonLines } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { readFile } from 'node:fs/promises';
import type { StepLog } from './steps.ts';

/**
 * A later line about the same step takes the place of the earlier one; a step without files is gone. The starting copy
 * grows while it is being taken.
 */
type Line = { type: 'baseline' | 'grown'; baseline: Record<string, string> } | { type: 'entry'; entry: HistoryStep };

const linesOf = ({ baseline, steps }: StepLog): Line[] => [
  { type: 'baseline', baseline: Object.fromEntries(baseline) },
  ...steps.map((entry) => ({ type: 'entry', entry }) as const),
];

export function putStep(steps: HistoryStep[], step: HistoryStep): void {
  const at = steps.findLastIndex(({ id }) => id === step.id);
  if (at < 0) steps.push(step);
  else steps.splice(at, 1, ...(step.files.length ? [step] : []));
}

/**
 * Nothing when there is no log yet. Lines that cannot be read are reported, and cost no other. `isDamaged`: more is missing
 * than the end of the last line, which a crash can cost.
 */
export async function readStepLog(
  file: string,
  onError: (failure: Error) => void,
): Promise<{ log: StepLog; isDamaged: boolean } | undefined> {
  const text = await unlessMissing(readFile(file, 'utf8'));
  if (text === undefined) return undefined;
  const log: StepLog = { baseline: new Map(), steps: [] };
  const lines = text.split('\n');
  let hasStart = false;
  let isDamaged = false;
  for (const [index, line] of lines.entries()) {
    if (!line.trim()) continue;
    try {
      const read = JSON.parse(line) as Line;
      hasStart ||= read.type === 'baseline';
      if (read.type === 'baseline') log.baseline = new Map(Object.entries(read.baseline));
      else if (read.type === 'grown')
        for (const [path, hash] of Object.entries(read.baseline)) log.baseline.set(path, hash);
      else if (read.type === 'entry') putStep(log.steps, { ...read.entry, files: [...read.entry.files] });
    } catch (cause) {
      isDamaged ||= index < lines.length - 1;
      onError(new Error(`History log line ${index + 1} could not be read and was skipped.`, { cause }));
    }
  }
  return { log, isDamaged: isDamaged || !hasStart };
}

/** What the log holds counts; the file follows it, on a full disk as soon as there is room. */
export function createLogFile(file: string, log: StepLog, onError: (failure: unknown) => void) {
  let isBehind = false;

  async function rewrite(): Promise<void> {
    const lines = linesOf(log).map((line) => `${JSON.stringify(line)}\n`);
    await writeWhole(file, lines.join(''));
    isBehind = false;
  }
  const catchUp = (write: () => Promise<void>): Promise<boolean> =>
    write().then(
      () => true,
      (failure: unknown) => {
        isBehind = true;
        onError(failure);
        return false;
      },
    );

  return {
    /** Answers whether the file has all of it. */
    rewrite: () => catchUp(rewrite),
    /** A step that the log has got, or that has changed in it. */
    add: (entry: HistoryStep) =>
      catchUp(() => (isBehind ? rewrite() : appendJsonLines(file, [{ type: 'entry', entry }]))),
    /** Files that the starting copy has got. */
    grow: (files: Iterable<[ProjectPath, string]>) =>
      catchUp(() =>
        isBehind ? rewrite() : appendJsonLines(file, [{ type: 'grown', baseline: Object.fromEntries(files) }]),
      ),
    /** Before it is closed: what could not be written until now. */
    finish: async () => !isBehind || catchUp(rewrite),
  };
}

export type LogFile = ReturnType<typeof createLogFile>;
