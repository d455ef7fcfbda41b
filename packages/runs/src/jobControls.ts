import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import type { EnginePick } from '@vantora/studio-contracts/agents/engineList.ts';
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import { answersInWords } from '@vantora/studio-contracts/runs/answerWords.ts';
import type { RunEvent } from '@vantora/studio-contracts/runs/runEvent.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { isSessionId } from '@vantora/agents/engines.ts';
import { randomUUID } from 'node:crypto';

import { applyLineEvent, endAsk } from './foldEvent.ts';
import type { JobLog } from './jobLog.ts';
import type { JobRecord } from './jobRecord.ts';
import type { JobTable, NewJob } from './jobTable.ts';
import { offerSteers, takeUntold, unread } from './offerSteers.ts';
import { continuePrompt, correction, resumePrompt } from './prompt/buildPrompt.ts';
import { answerLine, answeredRecords, checkAnswers, keptAnswer } from './questions.ts';
import { addReported } from './reportedWork.ts';

export interface Steer {
  text: string;
  playhead?: Seconds;
  pick?: EnginePick;
  /** "restart": the turn is broken off and begins again with the correction. */
  mode?: 'queue' | 'restart';
}

type Chat = Pick<JobRecord, 'projectPath' | 'chatStart'>;
const keyOf = ({ chatStart, projectPath }: Chat) => `${projectPath}\0${chatStart?.id ?? ''}`;

const imageRefused =
  'A picture in this chat was refused by the model’s service, so it was left out. Send the request again to go on without it.';

/** What a request keeps when it goes on in another job. */
const carried = [
  ...['kind', 'projectPath', 'instruction', 'ask', 'engine', 'model', 'effort', 'fast', 'number', 'chatStart'],
  ...['target', 'mark', 'moment', 'still', 'scene', 'playhead', 'gestures', 'sent', 'attachments', 'threadIds'],
  ...['abilities', 'noGeneration', 'formatSkill', 'plugin', 'brandKit', 'reviewFrame', 'reviewCompletion'],
] as const;

/** What the person and the app can say to a job that waits or runs. */
export function createJobControls(table: JobTable, log?: Pick<JobLog, 'answered'>) {
  const heldNotes = new Map<string, string[]>();

  function holdNote(chat: Chat, note: string) {
    heldNotes.set(keyOf(chat), [...(heldNotes.get(keyOf(chat)) ?? []), note]);
  }

  /** The same request once more, going on from where this one was. */
  function restart(job: JobRecord, prompt: string, { playheads, steers }: Corrections): string {
    const { id: continues, own, sessionId } = job;
    const { approved, editPaths, hidden, notes, program } = own.request;
    const request = Object.fromEntries(carried.map((name) => [name, job[name]])) as unknown as NewJob;
    const isHeard = own.conversation.isHeld || (own.logged.ranIn === job.projectPath && job.log.length > 0);
    const goesOn = sessionId && isHeard && !job.movedFrom;
    // What the app had to tell, and the agent has not heard, waits for the next turn of the chat.
    for (const note of unread(job).notes) holdNote(job, note);
    return table.enqueue({
      ...request,
      ...{ continues, steers },
      inner: {
        ...{ approved, editPaths, hidden, notes, program, steerPlayheads: playheads },
        ...(goesOn && { resumeFrom: sessionId, prompt }),
      },
    });
  }

  function take(id: string) {
    const job = table.find(id);
    const taken = job && isAtWork(job) ? takeUntold(job) : undefined;
    if (!job || !taken) return undefined;
    table.publish(job);
    const giveBack = () => {
      taken.giveBack();
      table.publish(job);
    };
    return { ...taken, job, giveBack };
  }

  /** False: the job takes nothing any more. */
  function tell(id: string, note: string): boolean {
    const job = table.find(id);
    if (!job || !isAtWork(job) || job.own.agent.isDone) return false;
    job.own.telling.notes.push(note);
    offerSteers(job, table.publish);
    return true;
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
      if (!isAtWork(job) || job.own.agent.isDone) return null;
      if (mode === 'queue') {
        addSteer(job, words, playhead);
        offerSteers(job, table.publish);
        table.publish(job);
        return id;
      }
      const prompt = resumePrompt([...unread(job).corrections, correction(words, playhead)]);
      const next = restart({ ...job, ...chosen(pick) }, prompt, withSteer(job, words, playhead));
      job.message = 'Started again with your correction.';
      job.steersCarriedBy = next;
      table.cancel(id, { by: 'steer' });
      return next;
    },
    /** For an agent that asks while it works. Each is given once, unless `giveBack` says that it got lost. */
    takeSteer(id: string) {
      const taken = take(id);
      if (!taken) return null;
      const { corrections, giveBack, job, notes } = taken;
      return {
        text: corrections.join('\n\n') || null,
        through: job.steers?.length ?? 0,
        ...(notes.length > 0 && { notes: { text: notes.join('\n\n'), through: job.own.telling.notes.length } }),
        giveBack,
      };
    },
    /** News of the app for the agent of a job. */
    tell,
    /** The same for whoever works in a chat now, or next. */
    tellChat(chat: Chat, note: string): void {
      const key = keyOf(chat);
      if (table.all().some((job) => keyOf(job) === key && !job.own.request.hidden && tell(job.id, note))) return;
      holdNote(chat, note);
    },
    takeHeldNotes(chat: Chat): string[] {
      const notes = heldNotes.get(keyOf(chat)) ?? [];
      heldNotes.delete(keyOf(chat));
      return notes;
    },
    /** What a step of the app did for a run, read from the files that were written. */
    report(id: string, entries: readonly LogEntry[], writes?: Parameters<typeof addReported>[2]): void {
      const job = table.find(id);
      if (job && addReported(job, entries, writes)) table.publish(job);
    },
    /** Shows work of the app as a step of a run. Answers its end, which takes the words of a failure. */
    step(id: string, label: string): (failure?: string) => void {
      const step = `app-${randomUUID()}`;
      const fold = (event: RunEvent) => {
        const job = table.find(id);
        if (job && applyLineEvent(job, event, Date.now())) table.publish(job);
      };
      fold({ type: 'step', id: step, name: 'App', target: label });
      return (failure) => fold({ type: 'command-end', id: step, failed: failure !== undefined, output: failure ?? '' });
    },
    /** The agent waits for the app or its gateway: for so long its silence is no hang. Answers the end of the wait. */
    serving(id: string, mostMs: number): () => void {
      const [job, work] = [table.find(id), { until: Date.now() + mostMs }];
      job?.own.serving.add(work);
      return () => void job?.own.serving.delete(work);
    },
    /** The agent's conversation, also before it has named it in this turn. */
    conversation(id: string): string | null {
      const { own, sessionId } = table.find(id) ?? {};
      return [sessionId, own?.request.resumeFrom].find(isSessionId) ?? null;
    },
    /** The model's service has refused a picture of the conversation. */
    stopForRefusedImage(id: string): void {
      const job = table.find(id);
      if (!job || !isAtWork(job)) return;
      job.log.push({ kind: 'imageRemoved', at: Date.now() });
      table.cancel(id, { by: 'app', failure: { kind: 'cancelled', engine: job.engine, message: imageRefused } });
    },
    /** Takes up a run that was broken off. */
    continue(id: string): string | null {
      const job = table.find(id);
      if (!job || job.shipped) return null;
      return restart(job, continuePrompt(job.instruction, job.steers), correctionsOf(job));
    },
    /** The person has sent words that may answer what a job asked without waiting. */
    heardWords(id: string, words: string): void {
      const job = table.find(id);
      const answers = answersInWords(job?.asyncQuestion?.items ?? [], words);
      const kept = answers.map(({ answer, item }) => keptAnswer(item, answer));
      if (job && kept.length) log?.answered(job, kept);
    },
    /** False: the question is over, an answer is missing, or the agent no longer listens. */
    answer(id: string, questionId: string, answers: unknown): boolean {
      const job = table.find(id);
      const ask = job?.own.asks.find(({ requestId }) => String(requestId) === questionId);
      const checked = ask && checkAnswers(ask, answers);
      if (!job || !ask || !checked) return false;
      if (ask.engine !== 'app' && !job.own.agent.turn?.write(answerLine(ask, checked))) return false;
      const said = job.messages?.length ?? 0;
      job.asked = [...(job.asked ?? []), ...answeredRecords(ask, checked, said)];
      const answered = ask.items.filter((item) => checked[item.id]);
      log?.answered(
        job,
        answered.map((item) => keptAnswer(item, checked[item.id]!.join(', '))),
      );
      endAsk(job, ask.requestId, checked);
      table.publish(job);
      return true;
    },
  };
}

function chosen({ model, effort, fast }: EnginePick = {}) {
  return { ...(model && { model }), ...(effort && { effort }), ...(fast && { fast: true as const }) };
}

interface Corrections {
  steers: string[];
  /** Where the playhead was at each. */
  playheads: (Seconds | undefined)[];
}

function correctionsOf({ own, steers = [] }: JobRecord): Corrections {
  return { steers, playheads: steers.map((_, place) => own.request.steerPlayheads?.[place]) };
}

function withSteer(job: JobRecord, words: string, playhead: Seconds | undefined): Corrections {
  const { playheads, steers } = correctionsOf(job);
  return { steers: [...steers, words], playheads: [...playheads, playhead] };
}

function addSteer(job: JobRecord, words: string, playhead: Seconds | undefined) {
  const { playheads, steers } = withSteer(job, words, playhead);
  job.steers = steers;
  job.own.request.steerPlayheads = playheads;
  // Written before the correction came; it stands in for the request.
  if (job.own.request.prompt) job.own.request.prompt += `\n\n${correction(words, playhead)}`;
}
