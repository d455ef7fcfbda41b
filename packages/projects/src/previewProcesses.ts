import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { type ProcessDescription, describeProcess } from '@vantora/system/process/describeProcess.ts';
import { endTrees } from '@vantora/system/process/endTree.ts';
import { listProcesses, ownUser } from '@vantora/system/process/processTable.ts';
import { track } from '@vantora/system/reports/track.ts';

/** What package managers are told before the program's name. */
const runnerWords = ['run', 'x', 'exec', 'dlx'];
/** A listing rounds the times of its processes. */
const slackMs = 2000;

/** The program of a command of the form "PROGRAM preview …". */
function previewProgram({ program, script, args }: ProcessDescription): string | undefined {
  if (!args) {
    const before = /^(.*?) preview(?: |$)/.exec(` ${script}`)?.[1];
    return before === undefined
      ? undefined
      : before.replace(/^(?:\s+(?:-\S*|run|x|exec)(?=\s|$))*/, '').trim() || program;
  }
  const at = args.findIndex((word) => !word.startsWith('-') && !runnerWords.includes(word));
  if (args[at] === 'preview') return program;
  return at >= 0 && args[at + 1] === 'preview' ? args[at] : undefined;
}

/** Whether a process is the preview of the app's own command. An agent's `vantora` is a package by that name. */
export function isOwnPreview(description: ProcessDescription | undefined): boolean {
  const program = description && previewProgram(description);
  return program !== undefined && /(?:^|[/\\])vantora(?:\.mjs|\.cmd|@[\w.-]+|[/\\]cli\.js)?$/i.test(program);
}

/**
 * Ends the process that has a project's history open, when that is a preview which somebody left running. Answers whether
 * the history is free. Any other program stays, and so does one that only took over the number of the lock's maker.
 */
export async function closeHistoryPreview(pid: number, lockedAt: Epoch = Date.now()): Promise<boolean> {
  const rows = await listProcesses().catch(() => undefined);
  const row = rows?.find((each) => each.pid === pid);
  if (!row) return rows !== undefined;
  if (row.user !== ownUser || row.startedAt > lockedAt + slackMs) return false;
  if (!isOwnPreview(await describeProcess(row)) || !(await endTrees([row])).length) return false;
  track('leftover_ended', { kind: 'preview' });
  return true;
}
