import { Worker, parentPort } from 'node:worker_threads';

type Asked = { id: number; request: unknown };
type Answered = { id: number } & ({ result: unknown } | { note: unknown } | { error: string; code?: string });

interface Waiting {
  settle: (result: unknown) => void;
  fail: (failure: Error) => void;
  onNote?: (note: unknown) => void;
}

const fromSource =
  "const { workerData } = require('node:worker_threads');" +
  "import('tsx/esm/api').then((tsx) => { tsx.register(); return import(workerData.file); });";

/** `here` is the caller's `import.meta.url`. Beside the built program lie the built workers; from source it is read as it is. */
export function openWorker(here: string, name: string, { heapMb }: { heapMb?: number } = {}): Worker {
  const options = { name, execArgv: [], ...(heapMb && { resourceLimits: { maxOldGenerationSizeMb: heapMb } }) };
  if (!here.endsWith('.ts')) return new Worker(new URL(`./${name}.worker.mjs`, here), options);
  const file = new URL(`./${name}.worker.ts`, here).href;
  return new Worker(fromSource, { ...options, eval: true, workerData: { file } });
}

/**
 * A thread for work that would hold up the process. It starts with the first request and ends some time after the last; an
 * idle one never keeps the app from closing.
 */
export function createWorkerThread<Request, Result, Note = never>(open: () => Worker, { idleMs = 60_000 } = {}) {
  const waiting = new Map<number, Waiting>();
  let worker: Worker | undefined;
  let idle: NodeJS.Timeout | undefined;
  let last = 0;

  function rest(mine: Worker) {
    mine.unref();
    idle = setTimeout(() => stop(mine, new Error('unused')), idleMs).unref();
  }

  function stop(mine: Worker, why: Error) {
    if (worker !== mine) return;
    worker = undefined;
    clearTimeout(idle);
    for (const { fail } of waiting.values()) fail(why);
    waiting.clear();
    void mine.terminate();
  }

  function start(): Worker {
    const mine = open();
    mine.on('message', (answer: Answered) => {
      const asked = waiting.get(answer.id);
      if ('note' in answer) return asked?.onNote?.(answer.note);
      waiting.delete(answer.id);
      if ('result' in answer) asked?.settle(answer.result);
      else asked?.fail(Object.assign(new Error(answer.error), answer.code !== undefined && { code: answer.code }));
      if (waiting.size === 0 && worker === mine) rest(mine);
    });
    mine.on('error', (failure: Error) => stop(mine, failure));
    mine.on('exit', (code) => stop(mine, new Error(`The thread ended with code ${code}.`)));
    return mine;
  }

  return {
    ask(request: Request, onNote?: (note: Note) => void): Promise<Result> {
      return new Promise((settle, fail) => {
        const id = ++last;
        worker ??= start();
        clearTimeout(idle);
        worker.ref();
        const note = onNote as Waiting['onNote'];
        waiting.set(id, { settle: settle as Waiting['settle'], fail, ...(note && { onNote: note }) });
        worker.postMessage({ id, request } satisfies Asked);
      });
    },
    end() {
      if (worker) stop(worker, new Error('The app closes.'));
    },
  };
}

/** The worker's half: several requests may be in work at a time. */
export function answerRequests<Request, Result, Note = never>(
  answer: (request: Request, note: (note: Note) => void) => Promise<Result>,
): void {
  const send = (message: Answered) => parentPort!.postMessage(message);
  parentPort!.on('message', ({ id, request }: Asked) => {
    answer(request as Request, (note) => send({ id, note })).then(
      (result) => send({ id, result }),
      (failure: Error & { code?: string }) =>
        send({ id, error: failure.message, ...(failure.code !== undefined && { code: failure.code }) }),
    );
  });
}
