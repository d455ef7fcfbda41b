/*
 * Times an agent's call to a judging route, sums up its outcome as one `Judgement` and passes that
 * to a recorder, while the caller gets the same answer or error as without it. An `OnJudgement`
 * works in two steps: it is called with the place as the call begins, and the function it gives
 * back is called with the judgement when the call is over. The person may change the settings in
 * between, so `judgementRecorder` takes hold of them in the first step and compares them in the
 * second, before it counts or logs.
 */
import type { Judgement } from '@vantora/studio-contracts/runs/sessionView.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';

import { fieldsOf, parseObject, textOf } from '@vantora/agents/parsers/parser.ts';
import { scrubbedCode } from '../usage/scrubbed.ts';
import { appendJudgement } from './judgementLog.ts';

/** The project and the run that a call belongs to. */
interface Place {
  projectPath?: Folder;
  jobId?: string;
}

type OnJudgement = (place: Place) => (judgement: Judgement) => Promise<void>;

/** The answer as the relay holds it, read whole. */
interface Answer {
  status: number;
  headers: Pick<Headers, 'get'>;
  text: string;
}

interface JudgementCall {
  route: Judgement['route'];
  body: string;
  signal: AbortSignal;
  place: Place;
  onJudgement: OnJudgement;
}

/**
 * From the code in an error's body to the failure that is recorded. A code that is not listed here
 * becomes `other`.
 */
const failures = new Map([
  ['content_policy_blocked', 'blocked'],
  ['insufficient_credit', 'credits'],
  ['rate_limit_exceeded', 'rate_limited'],
  ['unauthorized', 'unauthorized'],
  ['invalid_parameter', 'invalid'],
]);

/** Times one call of an agent to a route that judges. Whatever goes wrong with the record, the call is as it was. */
export async function timeJudgementCall<Sent extends Answer>(
  call: JudgementCall,
  send: (paidBy: (mode: Judgement['mode']) => void) => Promise<Sent>,
): Promise<Sent> {
  const began = performance.now();
  let mode: Judgement['mode'] = 'none';
  // Begun before the call is sent, so that the recorder sees the settings of that moment. The
  // async wrapper turns even a direct throw into a rejection; it is reported, `record` is then
  // undefined, and the call goes on.
  const recorder = (async () => call.onJudgement(call.place))().catch(unrecorded);
  const note = (outcome: { answer: Answer } | { error: unknown }) => {
    // The time is taken here and not in the `then` below, so waiting for the recorder does not
    // count as part of the call.
    const base = { route: call.route, mode, ms: Math.round(performance.now() - began), ...questionsIn(call.body) };
    // Not awaited: the caller has its answer before anything is logged.
    void recorder.then((record) => record?.({ ...base, ...outcomeOf(outcome, call.signal) })).catch(unrecorded);
  };
  try {
    // `send` names the mode once it has chosen one. If it fails before that, the judgement says
    // `none`.
    const answer = await send((chosen) => (mode = chosen));
    note({ answer });
    return answer;
  } catch (error) {
    note({ error });
    throw error;
  }
}

function unrecorded(failure: unknown): undefined {
  noteError(failure, 'judgementCall');
}

/**
 * Counts the keys, which works for an object and for a list: three questions give 3 either way. A
 * body without them leaves the field out.
 */
function questionsIn(body: string): Pick<Judgement, 'questions'> {
  const { questions } = parseObject(body) ?? {};
  return typeof questions === 'object' && questions ? { questions: Object.keys(questions).length } : {};
}

function outcomeOf(
  outcome: { answer: Answer } | { error: unknown },
  signal: AbortSignal,
): Omit<Judgement, 'route' | 'mode' | 'ms'> {
  if ('error' in outcome) {
    const reason = textOf(fieldsOf(outcome.error)?.reason);
    // A call that was aborted counts as such whatever the error says; of the reasons only
    // `timeout` is kept, and the rest become `network`.
    return { ok: false, failure: signal.aborted ? 'aborted' : reason === 'timeout' ? reason : 'network' };
  }
  const { headers, status, text } = outcome.answer;
  const requestId = headers.get('x-request-id') ?? headers.get('request-id');
  const told = { status, ...(requestId && { requestId }) };
  if (status >= 200 && status < 300) return { ok: true, ...told };
  const body = parseObject(text);
  // The details may lie under `error` or be the body itself: `{"error":{"code":"unauthorized"}}`
  // and `{"code":"unauthorized"}` give the same code.
  const error = fieldsOf(body?.error) ?? body;
  const [code, message] = [textOf(error?.code), textOf(error?.message)];
  const failure = signal.aborted ? 'aborted' : (failures.get(code) ?? 'other');
  return { ok: false, ...told, failure, ...(code && { code }), ...(message && { message }) };
}

interface RecorderParts {
  isRecording: () => Promise<boolean>;
  runOf: (jobId: string) => { sessionId?: string; runId?: string } | undefined;
  /** The run has met the service's rules on content. */
  moderationStarted: (jobId: string, route: Judgement['route']) => void;
  /** Each changes when the person has changed what may be reported or recorded, or who they are. */
  epochs: () => { usage: unknown; trace: unknown };
}

/** Counts each call, and logs it for the inspector while traces are kept. */
export function judgementRecorder({ isRecording, runOf, moderationStarted, epochs }: RecorderParts): OnJudgement {
  // A setting that cannot be read counts as not recording.
  const asked = () => isRecording().catch((failure: unknown) => unrecorded(failure) ?? false);
  return ({ projectPath, jobId }) => {
    // `asked()` is started here but not awaited, so its question belongs to the beginning of the
    // call without holding it up.
    const [at, before, wasRecording] = [Date.now(), epochs(), asked()];
    const { sessionId = null, runId } = (jobId === undefined ? undefined : runOf(jobId)) ?? {};
    return async (judgement) => {
      const { code, failure, mode, ms, ok, questions, requestId, route, status } = judgement;
      if (jobId && route === 'decisions' && status === 451 && code === 'content_policy_blocked')
        moderationStarted(jobId, route);
      // If the epoch has changed during the call, the call is not counted.
      if (epochs().usage === before.usage)
        track('desktop_judgement_call', {
          schema_version: 1,
          route,
          mode,
          outcome: ok ? 'ok' : 'failed',
          failure,
          http_status: status,
          error_code: code && scrubbedCode(code),
          request_id: requestId && scrubbedCode(requestId),
          questions,
          duration_ms: ms,
          run_id: runId,
        });
      // Recording must have been on at the beginning and still be on now. The epoch also catches a
      // change there and back in between, which two equal answers would not show; it is compared
      // last, after both have been awaited.
      if (!projectPath || !(await wasRecording) || !(await asked()) || epochs().trace !== before.trace) return;
      await appendJudgement(projectPath, { at, runId: jobId ?? null, sessionId, ...judgement });
    };
  };
}
