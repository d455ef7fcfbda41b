import type { Ask } from '@vantora/studio-contracts/runs/question.ts';

import type { JobRecord } from '../jobRecord.ts';
import { secretsOf } from './secrets.ts';

/** Anything shorter would be found in every other word. */
const shortestAnswer = 4;

/** What agents get to know and no file of a project may hold: keys, the tokens of their processes, secret answers. */
export function createRunSecrets() {
  const keys = new Set<string>();
  const tokensByProcess = new Map<string, string[]>();
  /** A job's last record is written when its process, and that one's token, are gone. */
  const met = new WeakMap<JobRecord, Set<string>>();

  function metBy(job: JobRecord): Set<string> {
    const own = met.get(job) ?? new Set();
    met.set(job, own);
    return own;
  }

  return {
    of(job?: JobRecord): string[] {
      const own = job ? metBy(job) : new Set<string>();
      for (const token of [...tokensByProcess.values()].flat()) own.add(token);
      return [...keys, ...own];
    },
    addKeys(env: NodeJS.ProcessEnv): void {
      for (const key of secretsOf(env)) keys.add(key);
    },
    holdTokens: (process: string, tokens: string[]) => void tokensByProcess.set(process, tokens),
    dropTokens: (process: string) => void tokensByProcess.delete(process),

    /** Hears of every change of a job: agents print the answers that they were given. */
    follow(job: JobRecord): void {
      for (const ask of job.own.asks) if (!heard.has(ask)) learnAnswers(ask, metBy(job));
    },
  };
}

const heard = new WeakSet<Ask>();

function learnAnswers(ask: Ask, secrets: Set<string>): void {
  heard.add(ask);
  const resolve = ask.resolve.bind(ask);
  ask.resolve = (answers) => {
    const given =
      typeof answers === 'object' ? ask.items.flatMap(({ id, secret }) => (secret && answers[id]) || []) : [];
    for (const answer of given) if (answer.length >= shortestAnswer) secrets.add(answer);
    resolve(answers);
  };
}
