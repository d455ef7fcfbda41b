import { isAtWork } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { EnginePick } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

import { endAsk } from './foldEvent.ts';
import type { JobRecord } from './jobRecord.ts';
import type { JobTable } from './jobTable.ts';
import { offerSteers } from './offerSteers.ts';
import { continuePrompt, correction, resumePrompt } from './prompt/buildPrompt.ts';
import { answerLine, answeredRecords, checkAnswers } from './questions.ts';

export interface Steer {
  text: string;
  playhead?: Seconds;
  pick?: EnginePick;
  /** "restart": the turn is broken off and begins again with the correction. */
  mode?: 'queue' | 'restart';
}

/** What the person can say to a job that waits or runs. */
export function createJobControls(table: JobTable) {
  /** The same request once more, going on from where this one was. */
  function restart(job: JobRecord, prompt: string, steers: string[]): string {
    const { id: continues, sessionId, _requestHeld, _editPaths, _program } = job;
    const { kind, projectPath, instruction, engine, target, model, effort, fast, ask, number } = job;
    const { chatStart, attachments, mark, moment, playhead, gestures, sent, abilities, noGeneration, scene } = job;
    const { threadIds } = job;
    const shown = { mark, moment, playhead, gestures, sent, abilities, noGeneration, scene, attachments, threadIds };
    const request = {
      kind,
      projectPath,
      instruction,
      engine,
      target,
      model,
      effort,
      fast,
      ask,
      number,
      chatStart,
      ...shown,
    };
    const given = Object.fromEntries(Object.entries(request).filter(([, value]) => value !== undefined));
    return table.enqueue({
      ...(given as typeof request),
      continues,
      steers,
      ...(_editPaths && { editPaths: _editPaths }),
      ...(_program && { program: _program }),
      ...(sessionId && _requestHeld && { resumeFrom: sessionId, prompt }),
    });
  }

  return {
    /** The id of the job that has the correction now; null when none can take it. */
    async steer(id: string, { text, playhead, pick, mode = 'queue' }: Steer): Promise<string | null> {
      const job = table.find(id);
      const words = text.trim();
      if (!job || job.kind !== 'run' || !words) return null;
      if (job.status === 'queued') {
        addSteer(job, words, playhead);
        Object.assign(job, chosen(pick));
        table.publish(job);
        return id;
      }
      if (!isAtWork(job) || job._answered) return null;
      if (mode === 'queue') {
        addSteer(job, words, playhead);
        offerSteers(job, table.publish);
        table.publish(job);
        return id;
      }
      const steers = [...(job.steers ?? []), words];
      const next = restart({ ...job, ...chosen(pick) }, resumePrompt([correction(words, playhead)]), steers);
      job.message = 'Started again with your correction.';
      job.steersCarriedBy = next;
      table.cancel(id, { by: 'steer' });
      return next;
    },
    /** Corrections for an agent that asks for them while it works. Each is given once, unless `giveBack` says that it got lost. */
    takeCorrections(id: string): { text: string; giveBack: () => void } | null {
      const job = table.find(id);
      const { steers = [], steersDelivered = 0, _steersOffered = 0 } = job ?? {};
      const first = Math.max(steersDelivered, _steersOffered);
      if (!job || !isAtWork(job) || first >= steers.length) return null;
      job.steersDelivered = job._steersOffered = steers.length;
      table.publish(job);
      const text = steers
        .slice(first)
        .map((words, index) => correction(words, job._steerPlayheads?.[first + index]))
        .join('\n\n');
      return {
        text,
        giveBack() {
          job.steersDelivered = job._steersOffered = Math.min(first, job.steersDelivered ?? first);
          table.publish(job);
        },
      };
    },
    /** Takes up a run that was broken off. */
    continue(id: string): string | null {
      const job = table.find(id);
      if (!job || job.shipped) return null;
      return restart(job, continuePrompt(job.instruction, job.steers), job.steers ?? []);
    },
    /** False: the question is over, an answer is missing, or the agent no longer listens. */
    answer(id: string, questionId: string, answers: unknown): boolean {
      const job = table.find(id);
      const ask = job?._asks?.find(({ requestId }) => String(requestId) === questionId);
      const checked = ask && checkAnswers(ask, answers);
      if (!job || !ask || !checked) return false;
      if (ask.engine !== 'app' && !job._turn?.write(answerLine(ask, checked))) return false;
      const said = job.log.filter(({ kind }) => kind === 'text').length;
      job.asked = [...(job.asked ?? []), ...answeredRecords(ask, checked, said)];
      endAsk(job, ask.requestId, checked);
      table.publish(job);
      return true;
    },
  };
}

function chosen({ model, effort, fast }: EnginePick = {}) {
  return { ...(model && { model }), ...(effort && { effort }), ...(fast && { fast: true as const }) };
}

function addSteer(job: JobRecord, words: string, playhead: Seconds | undefined) {
  job.steers = [...(job.steers ?? []), words];
  job._steerPlayheads = job.steers.map((_, index) =>
    index === job.steers!.length - 1 ? playhead : job._steerPlayheads?.[index],
  );
  // Written before the correction came; it stands in for the request.
  if (job._prompt) job._prompt += `\n\n${correction(words, playhead)}`;
}
