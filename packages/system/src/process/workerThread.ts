import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { MessageChannel, type MessagePort, Worker, parentPort } from 'node:worker_threads';

import { noteError } from '../reports/noteError.ts';
import { builtModule } from './builtModule.ts';

type Asked = { id: number } & ({ request: unknown } | { isOver: true });
type Answered = { id: number } & (
  | { result: unknown }
  | { note: unknown }
  | { error: string; code?: string }
  | { refused: string }
);

interface Waiting {
  request: unknown;
  settle: (result: unknown) => void;
  fail: (failure: Error) => void;
  onNote?: (note: unknown) => void;
}

export interface AskOptions<Note> {
  /** What the thread tells on the way. */
  onNote?: (note: Note) => void;
  signal?: AbortSignal;
}

const fromSource =
  "const { workerData } = require('node:worker_threads');" +
  "import('tsx/esm/api').then((tsx) => { tsx.register(); return import(workerData.file); });";

/** Of its own accord a thread takes up to 48 MB for what is gone a moment later; the process itself has as much as this. */
const youngMb = 12;

interface WorkerSettings {
  heapMb?: number;
  /** Comes as `workerData.data`. */
  data?: unknown;
  env?: NodeJS.ProcessEnv;
}

/**
 * A thread that runs `NAME.worker.ts`, which lies beside the module that asks; `here` is that module's
 * `import.meta.url`.
 */
export function openWorker(here: string, name: string, { heapMb, data, env }: WorkerSettings = {}): Worker {
  const resourceLimits = { maxYoungGenerationSizeMb: youngMb, ...(heapMb && { maxOldGenerationSizeMb: heapMb }) };
  const options = { name, env, execArgv: [], resourceLimits };
  const built = builtModule(here, `${name}.worker`);
  if (built) return new Worker(built, { ...options, workerData: { data } });
  const file = new URL(`./${name}.worker.ts`, here).href;
  return new Worker(fromSource, { ...options, eval: true, workerData: { file, data } });
}

interface ThreadLimits {
  idleMs?: number;
  /** A thread that has not rested for so long, or has no memory left, is given up, with the request that it began with. */
  longestBusyMs?: number;
}

/** What a request fails with whose work was given up. */
export class WorkerGaveUp extends Error {}

/**
 * A thread for work that would hold up the process. It starts with the first request and ends some time after the last; an
 * idle one never keeps the app from closing.
 */
export function createWorkerThread<Request, Result, Note = never>(
  open: () => Worker,
  { idleMs = 60_000, longestBusyMs }: ThreadLimits = {},
) {
  const waiting = new Map<number, Waiting>();
  let worker: Worker | undefined;
  let idle: NodeJS.Timeout | undefined;
  let watch: NodeJS.Timeout | undefined;
  let last = 0;

  function rest(mine: Worker) {
    mine.unref();
    idle = setTimeout(() => stop(mine, new Error('unused')), idleMs).unref();
  }

  function stop(mine: Worker, why: Error) {
    if (worker !== mine) return;
    worker = undefined;
    clearTimeout(idle);
    clearInterval(watch);
    for (const { fail } of waiting.values()) fail(why);
    waiting.clear();
    void mine.terminate();
  }

  /** Others were only in its way: they begin anew. */
  function giveUp(mine: Worker, why: string) {
    if (worker !== mine) return;
    const [first, ...others] = waiting;
    waiting.clear();
    stop(mine, new Error(why));
    first?.[1].fail(new WorkerGaveUp(why));
    for (const [id, one] of others) {
      waiting.set(id, one);
      (worker ??= start()).postMessage({ id, request: one.request } satisfies Asked);
    }
  }

  /** Its loop rests now and then, however much it has to do: unless one thing never ends. */
  function watchOver(mine: Worker, limitMs: number) {
    if (worker !== mine) return;
    let [rested, since] = [-1, 0];
    watch = setInterval(() => {
      const { idle: now } = mine.performance.eventLoopUtilization();
      if (now !== rested || waiting.size === 0) [rested, since] = [now, performance.now()];
      else if (performance.now() - since > limitMs) giveUp(mine, 'It took too long.');
    }, limitMs / 10).unref();
  }

  function start(): Worker {
    const mine = open();
    if (longestBusyMs !== undefined) mine.once('online', () => watchOver(mine, longestBusyMs));
    mine.on('message', (answer: Answered) => {
      const asked = waiting.get(answer.id);
      if ('note' in answer) return asked?.onNote?.(answer.note);
      waiting.delete(answer.id);
      if ('result' in answer) asked?.settle(answer.result);
      else if ('refused' in answer) asked?.fail(new Refusal(answer.refused));
      else asked?.fail(Object.assign(new Error(answer.error), answer.code !== undefined && { code: answer.code }));
      if (waiting.size === 0 && worker === mine) rest(mine);
    });
    mine.on('error', (failure: Error & { code?: string }) => {
      if (failure.code === 'ERR_WORKER_OUT_OF_MEMORY') giveUp(mine, 'It took too much memory.');
      else stop(mine, failure);
    });
    mine.on('exit', (code) => stop(mine, new Error(`The thread ended with code ${code}.`)));
    return mine;
  }

  return {
    /** Before its first request, which then need not wait for it. */
    warm() {
      if (!worker) rest((worker = start()));
    },
    /** A request that is called off fails at once; the thread hears of it. */
    async ask(request: Request, { onNote, signal }: AskOptions<Note> = {}): Promise<Result> {
      signal?.throwIfAborted();
      const id = ++last;
      const asked = (worker ??= start());
      clearTimeout(idle);
      asked.ref();
      let leave = () => {};
      try {
        return await new Promise<Result>((settle, fail) => {
          const note = onNote as Waiting['onNote'];
          waiting.set(id, { request, settle: settle as Waiting['settle'], fail, ...(note && { onNote: note }) });
          asked.postMessage({ id, request } satisfies Asked);
          leave = () => {
            worker?.postMessage({ id, isOver: true } satisfies Asked);
            fail(signal!.reason as Error);
          };
          signal?.addEventListener('abort', leave, { once: true });
        });
      } finally {
        signal?.removeEventListener('abort', leave);
      }
    },
    end() {
      if (worker) stop(worker, new Error('The app closes.'));
    },
  };
}

/** The worker's half: several requests may be in work at a time. */
export function answerRequests<Request, Result, Note = never>(
  answer: (request: Request, how: { note: (note: Note) => void; signal: AbortSignal }) => Promise<Result>,
): void {
  const open = new Map<number, AbortController>();
  const send = (message: Answered) => parentPort!.postMessage(message);
  parentPort!.on('message', (asked: Asked) => {
    const { id } = asked;
    if ('isOver' in asked) return open.get(id)?.abort();
    const stop = new AbortController();
    open.set(id, stop);
    const how = { note: (note: Note) => send({ id, note }), signal: stop.signal };
    answer(asked.request as Request, how)
      .then(
        (result) => send({ id, result }),
        (failure: Error & { code?: string }) => {
          const { message, code } = failure;
          if (failure instanceof Refusal) send({ id, refused: message });
          else send({ id, error: message, ...(code !== undefined && { code }) });
        },
      )
      .finally(() => open.delete(id));
  });
}

/**
 * A thread for things that last: each has a line of its own to it, which keeps the process alive until either side closes
 * it. When the thread dies all lines close, and the next one gets a new thread.
 */
export function createPortThread<Request>(open: () => Worker) {
  let worker: Worker | undefined;
  const threadOf = new WeakMap<MessagePort, Worker>();

  function forget(dead: Worker | undefined) {
    if (worker === dead) worker = undefined;
  }

  function start(): Worker {
    const mine = open();
    mine.on('error', (failure) => noteError(failure, 'thread'));
    mine.on('exit', () => forget(mine));
    mine.unref();
    return mine;
  }

  return {
    warm: () => void (worker ??= start()),
    /** For a line that nobody has closed on purpose. It closes before its thread's end is told, and the next must not go there. */
    lost: (line: MessagePort) => forget(threadOf.get(line)),
    /** `handedOver`: further ports that the request holds. */
    connect(request: Request, handedOver: MessagePort[] = []): MessagePort {
      const { port1: line, port2: far } = new MessageChannel();
      (worker ??= start()).postMessage([request, far], [far, ...handedOver]);
      threadOf.set(line, worker);
      return line;
    },
  };
}

/** The worker's half. */
export function answerConnections<Request>(answer: (request: Request, line: MessagePort) => void): void {
  parentPort!.on('message', ([request, line]: [Request, MessagePort]) => answer(request, line));
}
