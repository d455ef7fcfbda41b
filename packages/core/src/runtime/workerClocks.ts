import type { FilmClock, Follower } from './filmClock.ts';
import { painted } from './painted.ts';
import { realTime } from './realTime.ts';
import {
  FILM_TIME,
  WORKER_ENDS,
  WORKER_SCRIPT,
  WORKER_SHARED,
  type WorkerAnswer,
  type WorkerOrder,
  type WorkerStart,
} from './workerMessages.ts';

/** A worker that says nothing for so long is left behind until it does. Milliseconds. */
const LONGEST = 10_000;

/**
 * Scripts of a film that run beside its page have the film's time as well: each worker begins with a
 * clock that follows the page's (`workerEntry.ts`), and leads those that it starts itself. So what it draws, or works out
 * for the page, is there before the picture counts as whole.
 */
export function leadWorkers(
  scope: Window & typeof globalThis,
  { base, clock, hearError }: { base: () => string; clock: FilmClock; hearError?: (event: ErrorEvent) => void },
) {
  const told = scope as unknown as { [WORKER_SCRIPT]?: string };
  const script = told[WORKER_SCRIPT];
  delete told[WORKER_SCRIPT];
  if (script === undefined) return;
  const { Worker: RealWorker, URL: Address } = scope;
  /** Many pages forget them as soon as the worker is made, which would be too early here. */
  const kept = new Set<string>();
  const { revokeObjectURL } = Address;
  Address.revokeObjectURL = (address) => {
    if (!kept.has(address)) revokeObjectURL.call(Address, address);
  };

  const textFor = (address: string, isModule: boolean) => {
    const start: WorkerStart = { address, isModule, now: clock.now() };
    const given = { [FILM_TIME]: start, [WORKER_SCRIPT]: script };
    return new Blob([`Object.assign(self,${JSON.stringify(given)});${script}`], { type: 'text/javascript' });
  };

  class FilmWorker extends RealWorker {
    constructor(asked: string | URL, options?: WorkerOptions) {
      const { href } = new Address(asked, base());
      if (href.startsWith('blob:')) kept.add(href);
      super(Address.createObjectURL(textFor(href, options?.type === 'module')), options);
      const follower = follow(this, () => clock.leave(follower));
      clock.lead(follower);
      if (hearError) this.addEventListener('error', hearError);
      const { terminate } = this;
      this.terminate = () => {
        follower.end();
        terminate.call(this);
      };
    }
  }
  scope.Worker = FilmWorker;

  /** Those of one page share it. A film has no other pages that could look in. */
  const shared = new Map<string, Worker>();
  scope.SharedWorker &&= class extends EventTarget implements SharedWorker {
    onerror = null;
    readonly port: MessagePort;
    constructor(asked: string | URL, options: string | WorkerOptions = {}) {
      super();
      const how = typeof options === 'string' ? { name: options } : options;
      const key = JSON.stringify([new Address(asked, base()).href, how.name]);
      const worker = shared.get(key) ?? new FilmWorker(asked, how);
      shared.set(key, worker);
      const { port1, port2 } = new MessageChannel();
      worker.postMessage({ [FILM_TIME]: WORKER_SHARED }, [port2]);
      this.port = port1;
    }
  };
}

/** Orders go the way of the film's own messages, so each finds what was sent before it done. */
function follow(worker: Worker, ended: () => void): Follower & { end: () => void } {
  const waiting = new Map<number, (answer: WorkerAnswer | undefined) => void>();
  let last = 0;
  let isIdle = false;
  /** Blocked, as threads are that wait for work, or never begun. */
  let isSilent = false;

  const end = () => {
    ended();
    for (const settle of waiting.values()) settle(undefined);
  };
  worker.addEventListener(
    'message',
    (event: MessageEvent<{ [FILM_TIME]?: WorkerAnswer | typeof WORKER_ENDS } | null>) => {
      const answer = event.data?.[FILM_TIME];
      if (!answer) return;
      event.stopImmediatePropagation();
      if (answer === WORKER_ENDS) return end();
      isSilent = false;
      waiting.get(answer.id)?.(answer);
    },
  );

  const ask = async (order: Omit<WorkerOrder, 'id'>) => {
    const id = (last += 1);
    const answer = await new Promise<WorkerAnswer | undefined>((settle) => {
      waiting.set(id, settle);
      realTime.setTimeout(settle, isSilent ? 0 : LONGEST);
      worker.postMessage({ [FILM_TIME]: { ...order, id } });
    });
    waiting.delete(id);
    isSilent = !answer;
    isIdle = answer?.isIdle ?? true;
    return answer;
  };

  return {
    end,
    isIdle: () => isIdle,
    async beat(now, steps) {
      await ask({ now, steps });
    },
    async settled(now) {
      const answer = await ask({ now });
      if (answer?.draws) await painted();
    },
  };
}
