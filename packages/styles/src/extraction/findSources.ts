/*
 * Groups the jobs of a project's log into chats by engine and session id, then gets the records of
 * each chat: from its session file for claude, rebuilt from the job log for quor. Chats without
 * records are dropped and counted as missing.
 */
import { type Fields, fieldsOf, numberOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { readJobLog } from '@vantora/runs/jobLog.ts';
import {
  findClaudeSession,
  isSessionFileId,
  readRecords,
  type SessionFolders,
} from '@vantora/runs/sessions/sessionFiles.ts';
import type { StyleSources } from '@vantora/studio-contracts/styles/savedStyle.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

/** A chat from which a style can be taken, in the form of Claude Code's own transcripts. */
interface StyleSource {
  engine: 'claude' | 'quor';
  id: string;
  /**
   * Start of the earliest job in the chat.
   */
  startedAt: Epoch;
  records: Fields[];
}

export type FoundSources = Omit<StyleSources, 'sessions'> & { sessions: StyleSource[] };

/** The agents' chats that made a film, the oldest first. */
export async function findStyleSources(
  project: Folder,
  foldersOf: () => Promise<SessionFolders>,
): Promise<FoundSources> {
  const { jobs } = await readJobLog(project);
  const chats = new Map<string, Omit<StyleSource, 'records'> & { jobs: Fields[] }>();
  let otherEngines = 0;
  for (const job of jobs) {
    const { engine, sessionId: id } = job;
    const startedAt = numberOf(job.startedAt);
    if (engine !== 'claude' && engine !== 'quor') {
      // Counts jobs that name a session, so two jobs in one session add 2.
      otherEngines += Number(Boolean(textOf(id)));
      continue;
    }
    // Jobs dropped here count neither as missing nor in otherEngines.
    if (!isSessionFileId(id) || startedAt === undefined) continue;
    const key = `${engine}:${id}`;
    const chat = chats.get(key) ?? { engine, id, startedAt, jobs: [] };
    // The jobs may stand in the log in any order: starts of 500 and 300 give the chat 300.
    chats.set(key, { ...chat, startedAt: Math.min(chat.startedAt, startedAt), jobs: [...chat.jobs, job] });
  }
  const folders = await foldersOf();
  const read = await Promise.all(
    [...chats.values()]
      .toSorted((a, b) => a.startedAt - b.startedAt)
      .map(async ({ jobs: told, ...chat }) => {
        const records = chat.engine === 'quor' ? recordsOfJobs(told) : await recordsOfClaude(folders, chat.id);
        return records.length ? { ...chat, records } : undefined;
      }),
  );
  const sessions = read.filter((source) => source !== undefined);
  return { sessions, missing: read.length - sessions.length, otherEngines };
}

async function recordsOfClaude(folders: SessionFolders, id: string): Promise<Fields[]> {
  const file = await findClaudeSession(folders, id);
  return file === undefined
    ? []
    : readRecords(file).catch((failure: unknown) => {
        // A file that cannot be read is noted and gives no records, so its chat counts as missing
        // and the others still come through.
        noteError(failure, 'styleSession');
        return [];
      });
}

/** The app's own agent keeps its chats to itself; what was said and done in them also stands in the log of its jobs. */
function recordsOfJobs(jobs: readonly Fields[]): Fields[] {
  return jobs
    .toSorted((a, b) => Number(a.startedAt) - Number(b.startedAt))
    .flatMap(({ instruction, log, message }) => {
      // A text entry stays text, a step or a command becomes a tool_use, and other kinds are
      // dropped. A log that is not a list counts as empty.
      const answers = (Array.isArray(log) ? (log as unknown[]) : []).flatMap((entry): Fields[] => {
        const { kind, text, name, target, command } = fieldsOf(entry) ?? {};
        if (kind === 'text') return [{ type: 'text', text }];
        if (kind === 'step') return [{ type: 'tool_use', name, input: { target } }];
        return kind === 'command' ? [{ type: 'tool_use', name: 'command', input: { command } }] : [];
      });
      // With nothing usable in the log, the job's message stands in as the answer.
      const answer = answers.length ? answers : [{ type: 'text', text: textOf(message) }];
      // A job gives a question and an answer together or, without an instruction, neither.
      return textOf(instruction)
        ? [
            { type: 'user', message: { content: textOf(instruction) } },
            { type: 'assistant', message: { content: answer } },
          ]
        : [];
    });
}
