import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { isEngine } from '@vantora/agents/engines.ts';
import { createHash } from 'node:crypto';

import type { JobRecord } from '../jobRecord.ts';
import type { JobTable } from '../jobTable.ts';
import { quote } from '../prompt/quote.ts';

/** Something that was paid for has come to its end, maybe long after the run that ordered it. */
interface PaidResult {
  runId?: string;
  providerId: string;
  /** "video" or "music", say. */
  noun: string;
  files: { path: ProjectPath; seconds?: Seconds }[];
  /** Why there is no file. */
  message?: string;
}

interface NoticeParts {
  table: Pick<JobTable, 'enqueue' | 'find'>;
  /** Another value when somebody else pays from now on. */
  payer: () => unknown;
}

/** Turns that the app adds to an agent's conversation, when something that the agent began is over. */
export function createNotices({ table, payer }: NoticeParts) {
  const told = new WeakMap<JobRecord, Set<string>>();
  const payers = new WeakMap<JobRecord, unknown>();

  function enqueue(origin: JobRecord, instruction: string, isCurrent: () => boolean, id?: string) {
    const { chatStart, effort, engine, model, projectPath, sessionId: resumeFrom } = origin;
    table.enqueue({
      id,
      projectPath,
      instruction,
      engine,
      model,
      effort,
      chatStart,
      trigger: 'notice',
      inner: { isCurrent, resumeFrom },
    });
  }

  return {
    /** Hears of every change of a job: who paid when it began. */
    follow({ id }: AgentJob) {
      const job = table.find(id);
      if (job && !payers.has(job)) payers.set(job, payer());
    },

    queue(jobId: string, text: string): 'queued' | undefined {
      const job = table.find(jobId);
      if (!job?.sessionId || job.kind === 'mcp' || job.shipped || !isEngine(job.engine)) return undefined;
      const isCurrent = () => job.status !== 'cancelled' && payers.has(job) && payers.get(job) === payer();
      if (!isCurrent() || told.get(job)?.has(text)) return undefined;
      try {
        enqueue(job, text, isCurrent);
      } catch (failure) {
        noteError(failure, 'noticeNotQueued');
        return undefined;
      }
      told.set(job, new Set(told.get(job)).add(text));
      return 'queued';
    },

    /** May be said any number of times. True once the agent has taken the result up. */
    paidResult(project: Folder, result: PaidResult, stillBelongs: () => boolean): boolean {
      const origin = result.runId === undefined ? undefined : table.find(result.runId);
      if (origin?.projectPath !== project || !stillBelongs()) return false;
      // A notice that the quit has cut off leaves its id to the next one.
      for (let again = 0; ; again++) {
        const named = [origin.id, result.providerId, ...(again ? [again] : [])];
        const id = createHash('sha256').update(JSON.stringify(named)).digest('hex');
        const known = table.find(id);
        if (known?.cutOff) continue;
        if (known) return known.status === 'done';
        const paying = payer();
        enqueue(origin, paidWords(result), () => stillBelongs() && payer() === paying, id);
        return false;
      }
    },
  };
}

function paidWords({ files, message = 'no reason given', noun }: PaidResult): string {
  if (!files.length)
    return `Vantora: the paid ${noun} that you ordered was not made (${quote(message)}). Tell the person.`;
  const names = files.map(({ path, seconds }) => `${quote(path)}${seconds === undefined ? '' : ` (${seconds}s)`}`);
  return `Vantora: the paid ${noun} that you ordered is ready: ${names.join(', ')}. Go on with the request that it was for.`;
}
