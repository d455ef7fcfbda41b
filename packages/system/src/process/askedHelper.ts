/*
 * Both halves of a question-and-answer exchange between processes. The asking half gives each
 * question a number and keeps its promise under it until an answer, a failure, an abort or the end
 * of the process settles it. The answering half keeps an abort controller under the same number
 * and sends back progress and one closing message. The process is started by a question when none
 * is there, and a timer ends it after the last open one is settled.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { type Helper, startHelper } from './startHelper.ts';

type Asked<Question> = { id: number } & ({ question: Question } | { isOver: true });
/**
 * Which key is present tells the kind of message. Only `done` leaves the question open; the other
 * three close it.
 */
type Answered<Answer> = { id: number } & (
  | { answer: Answer }
  | { done: number; total: number }
  | { error: string; code?: string }
  | { refused: string }
);

export interface AskedOptions {
  signal?: AbortSignal;
  onProgress?: (done: number, total: number) => void;
}

/** Memory that models take is nobody's loss for so long. */
const usualIdleMs = 60_000;

/**
 * A process that answers questions. It starts with the first one, ends some time after the last, and comes back after it
 * has failed: whoever waited then is told so. `module`: the built form of its `*.process.ts`.
 */
export function createAskedHelper<Question, Answer>(module: string, name: string, idleMs = usualIdleMs) {
  interface Waiting extends AskedOptions {
    settle: (answer: Answer) => void;
    fail: (why: Error) => void;
  }
  const waiting = new Map<number, Waiting>();
  let helper: Helper<Asked<Question>, Answered<Answer>> | undefined;
  let idle: NodeJS.Timeout | undefined;
  let last = 0;

  // An aborted question has left the map already, so an answer that comes late finds no entry and
  // is dropped.
  function hear(told: Answered<Answer>) {
    const asked = waiting.get(told.id);
    // This returns before the entry is deleted, since more progress or the answer is still to
    // come.
    if ('done' in told) return asked?.onProgress?.(told.done, told.total);
    waiting.delete(told.id);
    if ('answer' in told) asked?.settle(told.answer);
    else if ('refused' in told) asked?.fail(new Refusal(told.refused));
    else asked?.fail(Object.assign(new Error(told.error), told.code !== undefined && { code: told.code }));
  }

  function start() {
    const started = startHelper<Asked<Question>, Answered<Answer>>(module, name);
    started.onMessage(hear);
    void started.ended.then((why) => {
      if (helper !== started) return;
      // Cleared before the waiting are told, so that whoever asks again on that news starts a new
      // process.
      helper = undefined;
      for (const { fail } of waiting.values()) fail(why ?? new Error(`The ${name} process was stopped.`));
      waiting.clear();
    });
    return started;
  }

  return {
    async ask(question: Question, { onProgress, signal }: AskedOptions = {}): Promise<Answer> {
      signal?.throwIfAborted();
      // `asked` keeps to the process that got this question, even if `helper` is another by the
      // time the `finally` runs. Numbers go on across restarts and are not used twice.
      const [asked, id] = [(helper ??= start()), ++last];
      clearTimeout(idle);
      asked.hold(true);
      let leave = () => {};
      try {
        return await new Promise<Answer>((settle, fail) => {
          waiting.set(id, { settle, fail, ...(onProgress && { onProgress }) });
          asked.post({ id, question });
          leave = () => {
            // The entry must go before the promise fails: the `finally` counts what is left in the
            // map to see whether the process is idle.
            waiting.delete(id);
            asked.post({ id, isOver: true });
            fail(signal!.reason as Error);
          };
          signal?.addEventListener('abort', leave, { once: true });
        });
      } finally {
        // A signal may serve many questions, and would otherwise gather a listener from each that
        // ended without an abort.
        signal?.removeEventListener('abort', leave);
        if (waiting.size === 0) {
          asked.hold(false);
          // Answers that come together each pass here: a clock that is left over would end the process in later work.
          clearTimeout(idle);
          idle = setTimeout(() => void asked.end(), idleMs).unref();
        }
      }
    },
    async end() {
      clearTimeout(idle);
      await helper?.end();
    },
  };
}

/** The process's half: questions are answered as they come, several at a time. */
export function answerQuestions<Question, Answer>(
  answer: (question: Question, how: Required<AskedOptions>) => Promise<Answer>,
): void {
  const open = new Map<number, AbortController>();
  const send = (told: Answered<Answer>) => process.connected && process.send!(told);
  process.on('message', (asked: Asked<Question>) => {
    const { id } = asked;
    // The question may have been answered while this was on its way; then there is nothing left to
    // abort.
    if ('isOver' in asked) return open.get(id)?.abort();
    const stop = new AbortController();
    open.set(id, stop);
    const onProgress = (done: number, total: number) => send({ id, done, total });
    answer(asked.question, { signal: stop.signal, onProgress })
      .then(
        (found) => send({ id, answer: found }),
        (failure: unknown) => send({ id, ...toldOf(failure) }),
      )
      .finally(() => open.delete(id));
  });
  process.on('disconnect', () => process.exit());
}

/**
 * The class of an error is told by the key, from which `hear` builds a `Refusal` or a plain
 * `Error` again. A code travels only if it is text: `ENOENT` does, an exit code of 3 does not.
 */
function toldOf(failure: unknown): { refused: string } | { error: string; code?: string } {
  if (!(failure instanceof Error)) return { error: String(failure) };
  if (failure instanceof Refusal) return { refused: failure.message };
  const { code } = failure as NodeJS.ErrnoException;
  return { error: failure.message, ...(typeof code === 'string' && { code }) };
}
