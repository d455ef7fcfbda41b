/** What each worker of a film begins with, before the film's own script (`workerClocks.ts`). */
import { createFilmClock } from './filmClock.ts';
import { realTime } from './realTime.ts';
import { leadWorkers } from './workerClocks.ts';
import {
  FILM_TIME,
  WORKER_ENDS,
  WORKER_SHARED,
  type WorkerAnswer,
  type WorkerOrder,
  type WorkerStart,
} from './workerMessages.ts';

/** A canvas of the page shows what was drawn into it with the second frame at the latest. Milliseconds. */
const LONGEST_FRAME = 60;

type Scope = Window & typeof globalThis & { importScripts: (...addresses: string[]) => void };

const scope = self as Scope;
const { address, isModule, now } = (scope as unknown as Record<string, WorkerStart>)[FILM_TIME]!;
const clock = createFilmClock(scope);
clock.setTo(now);
leadWorkers(scope, { clock, base: () => address });
const draws = hearCanvases();
let held: MessageEvent[] | undefined = [];

scope.addEventListener(
  'message',
  (event: MessageEvent<{ [FILM_TIME]?: WorkerOrder | typeof WORKER_SHARED } | null>) => {
    const order = event.data?.[FILM_TIME];
    if (held) {
      event.stopImmediatePropagation();
      held.push(event);
    } else if (order) {
      event.stopImmediatePropagation();
      if (order === WORKER_SHARED) connect(event.ports[0]!);
      else void follow(order);
    }
  },
);

/** The film has asked for a worker that is shared, which hears of each who shares it. */
function connect(port: MessagePort) {
  const event = new MessageEvent('connect', { data: '', ports: [port], source: port });
  scope.dispatchEvent(event);
  (scope as { onconnect?: (event: MessageEvent) => void }).onconnect?.(event);
}

async function follow({ id, now: wanted, steps }: WorkerOrder) {
  if (steps === undefined) {
    await clock.settled(); // what was asked for at the moment before
    clock.setTo(wanted);
    if (draws()) for (let frame = 0; frame < 2; frame += 1) await realFrame();
  } else await clock.beat(wanted, { steps });
  const answer: WorkerAnswer = { id, isIdle: clock.isIdle(), draws: draws() };
  scope.postMessage({ [FILM_TIME]: answer });
}

const realFrame = () =>
  new Promise<unknown>((done) => {
    realTime.requestAnimationFrame(done);
    realTime.setTimeout(done, LONGEST_FRAME);
  });

function hearCanvases() {
  let isHeard = false;
  const { getContext } = OffscreenCanvas.prototype;
  OffscreenCanvas.prototype.getContext = function (this: OffscreenCanvas, ...asked: unknown[]) {
    isHeard = true;
    return Reflect.apply(getContext, this, asked) as never;
  } as typeof getContext;
  return () => isHeard;
}

/** The worker's own address is another one, so whatever it names from there is found from the script's. */
function standAt(place: string) {
  const from = (asked: unknown) => {
    try {
      return typeof asked === 'string' ? new URL(asked, place).href : asked;
    } catch {
      return asked; // a script without a place, as a text of the page
    }
  };
  const { fetch, importScripts, XMLHttpRequest: Request } = scope;
  Object.defineProperty(scope, 'location', { value: new URL(place) });
  scope.importScripts = (...asked) => importScripts.apply(scope, asked.map(from) as string[]);
  scope.fetch = (asked, options) => fetch.call(scope, from(asked) as string, options);
  const { open } = Request.prototype;
  Request.prototype.open = function (this: XMLHttpRequest, method: string, asked: string, ...more: unknown[]) {
    Reflect.apply(open, this, [method, from(asked), ...more]);
  } as typeof open;
}

function release() {
  const events = held!;
  held = undefined;
  for (const { data, ports } of events) {
    scope.dispatchEvent(new MessageEvent('message', { data: data as unknown, ports: [...ports] }));
  }
}

const { close } = scope;
scope.close = () => {
  scope.postMessage({ [FILM_TIME]: WORKER_ENDS });
  close.call(scope);
};
standAt(address);
// The page hears of a failure, as of any other in a worker.
if (isModule) void import(address).catch(scope.reportError).finally(release);
else {
  try {
    scope.importScripts(address);
  } finally {
    release();
  }
}
