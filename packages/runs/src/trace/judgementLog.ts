/*
 * Keeps a project's judgements in a log with one JSON record to a line, and brings them back into
 * the view of a session. `appendJudgement` writes under a lock and moves a full log aside to `.1`,
 * replacing the one that was there, so the oldest entries are lost in time. `sessionJudgements`
 * reads both files and drops what does not fit the schema, and `withJudgements` places such
 * entries in turns and tool calls by their time alone.
 */
import type { Judgement, SessionView } from '@vantora/studio-contracts/runs/sessionView.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { constants, type FileHandle, lstat, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';

import { openPlainFile } from '../openPlainFile.ts';
import { recordsOf } from '../sessions/sessionFiles.ts';
import { scrubbedCode, scrubbedMessage } from '../usage/scrubbed.ts';
import { TRACE_DIR } from './traceFolder.ts';

export type LoggedJudgement = Judgement & { at: Epoch; runId?: string | null; sessionId: string | null };

const logName = 'judgement-calls.log';
const mostBytes = 2 * 1024 * 1024;

/**
 * An optional value of the wrong type is dropped by `catch` and the record stays. A wrong `at` or
 * `route`, which have no `catch`, costs the whole record.
 */
const text = z.string().optional().catch(undefined);
const count = z.number().optional().catch(undefined);
/**
 * `sessionId` must be a string here, so entries that were logged with null are never read back.
 * `runId` is not named, so zod strips it.
 */
const logged = z.object({
  at: z.number(),
  ms: z.number(),
  ok: z.boolean(),
  sessionId: z.string(),
  route: z.enum(['decisions', 'zud']),
  mode: z.enum(['plan', 'api_key', 'direct', 'none']),
  questions: count,
  status: count,
  requestId: text,
  failure: text,
  code: text,
  message: text,
});

/** A project may come from anybody: what lies under this name must not lead anywhere else. */
async function openPrivate(file: string, flags: number): Promise<{ handle: FileHandle; size: number }> {
  const { handle, opened } = await openPlainFile(file, flags, 0o600).catch((cause: unknown) => {
    throw cause instanceof Refusal ? new Error('Trace log must be a private regular file.', { cause }) : cause;
  });
  return { handle, size: opened.size };
}

async function logFileOf(project: Folder): Promise<string | undefined> {
  // `lstat` describes the link itself, where `stat` would follow it and hide that there is one. A
  // missing folder gives undefined.
  const facts = await unlessMissing(lstat(join(project, TRACE_DIR)));
  if (facts?.isSymbolicLink()) throw new Error('Trace directory must not be a link.');
  return facts && join(project, TRACE_DIR, logName);
}

export async function appendJudgement(project: Folder, entry: LoggedJudgement): Promise<void> {
  const line = Buffer.from(`${JSON.stringify(entry)}\n`);
  // Such a line would not fit even into an empty log, so moving the old one aside could not help.
  if (line.length > mostBytes) throw new Error('Trace entry is too large.');
  // The lock spans the size check, the rename and the append. Without it two writers could both
  // find the log full, and the second would move the fresh log over the `.1` that the first had
  // just made.
  await withFileLock(join(project, TRACE_DIR, logName), async () => {
    const file = (await logFileOf(project)) ?? join(await mkdirInside(project, TRACE_DIR), logName);
    const openLog = () => openPrivate(file, constants.O_WRONLY | constants.O_APPEND | constants.O_CREAT);
    let log = await openLog();
    // With 2,097,000 bytes in the log, a line of 200 would make 2,097,200, more than the 2,097,152
    // allowed, so the line begins a new log.
    if (log.size + line.length > mostBytes) {
      await log.handle.close();
      await rename(file, `${file}.1`);
      log = await openLog();
    }
    try {
      // The mode given at opening counts only for a file that is created by it; this sets it on
      // one that was already there.
      await log.handle.chmod(0o600);
      await log.handle.appendFile(line);
    } finally {
      await log.handle.close();
    }
  });
}

async function readLog(file: string): Promise<string> {
  const log = await unlessMissing(openPrivate(file, constants.O_RDONLY));
  try {
    // Checked before the content is read into memory.
    if (log && log.size > mostBytes) throw new Error('Trace log is too large.');
    return (await log?.handle.readFile('utf8')) ?? '';
  } finally {
    await log?.handle.close();
  }
}

/** Oldest first. */
export async function sessionJudgements(project: Folder, session: string): Promise<LoggedJudgement[]> {
  const file = await logFileOf(project);
  // The older file comes first, and a missing one gives an empty text. The line break between them
  // keeps a last line without its own from running into the next file.
  const texts = file === undefined ? [] : await Promise.all([`${file}.1`, file].map(readLog));
  return recordsOf(texts.join('\n'))
    .flatMap((record) => logged.safeParse(record).data ?? [])
    .filter(({ sessionId }) => sessionId === session)
    .toSorted((a, b) => a.at - b.at);
}

/** Each call in the turn that made it, and in the tool's call where only one was open. */
export function withJudgements(view: SessionView, entries: readonly LoggedJudgement[]): SessionView {
  // `code`, `message` and `requestId` are taken out of `call`, so that they reach the view only in
  // their scrubbed form. A call outside every turn is left out.
  const judgements = entries.flatMap(({ sessionId: _session, runId: _run, code, message, requestId, ...call }) => {
    const turn = view.turns.findLast(({ start, end }) => start <= call.at && call.at <= end);
    if (!turn) return [];
    // A tool without an end counts as open until the turn ends. Two matches are enough to know
    // that the step is unclear: with tools open from 10 to 60 and from 40 to 90, a call at 30 gets
    // the first as its step, and one at 50 gets none.
    const [step, another] = turn.steps
      .filter((one) => one.at === 'tool')
      .filter(({ start, end = turn.end }) => start <= call.at && call.at <= end);
    const told = {
      ...(code && { code: scrubbedCode(code) }),
      ...(requestId && { requestId: scrubbedCode(requestId) }),
      ...(message && { message: scrubbedMessage(message) }),
    };
    return [{ ...call, ...told, turn: turn.index, ...(step && !another && { step: step.id, stepName: step.name }) }];
  });
  return { ...view, judgements };
}
