/*
 * Starts a child process through `fork`, sends HTTP requests on to it over the loopback address
 * and calls operations on it through a peer. The child gets its secret first and later reports its
 * port; from then on `forward` can reach it. `running` holds the current process and doubles as
 * its identity, so callbacks of an earlier one are ignored. The lifecycle hears each start, exit
 * and late answer, and when it turns to `stalled`, waiting reads are aborted. A process that ends
 * is replaced after a delay, until it has ended too often.
 */
import type { Helper } from '@vantora/system/process/startHelper.ts';
import { randomBytes } from 'node:crypto';
import { request as send, type IncomingMessage } from 'node:http';
import { Readable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { createLifecycle } from './lifecycle.ts';
import { createPeer, type Operations, type Peer } from './peer.ts';

export const HELPER_SECRET_HEADER = 'x-vna-studio-helper';

/** One for each time that it has ended lately; then it is given up. */
const restartDelaysMs = [200, 1000, 5000];
const latelyMs = 5 * 60_000;
/**
 * These headers describe one connection. Node has already undone the chunking of the body, so
 * copying `transfer-encoding` would describe bytes that are no longer sent that way.
 */
const ofOneHop = new Set('connection keep-alive transfer-encoding upgrade te trailer'.split(' '));

export const isRead = ({ method }: Request) => method === 'GET' || method === 'HEAD';

export interface HelperParts {
  fork: () => Helper<unknown, unknown>;
  /** What the main process does for the helper. */
  operations: Operations;
  /** Sent to each new helper process before anything else; it holds the secret of the previews. */
  startData: object;
  log: (line: string) => void;
  answerMs?: number;
}

function answerOf(request: Request, incoming: IncomingMessage): Response {
  const status = incoming.statusCode ?? 502;
  const headers = new Headers();
  // `headersDistinct` keeps repeated headers as separate values, so two `set-cookie` lines stay
  // two.
  for (const [name, values = []] of Object.entries(incoming.headersDistinct))
    if (!ofOneHop.has(name)) for (const value of values) headers.append(name, value);
  // `Response` throws when a 204 or 304 comes with a body. The incoming stream is drained instead,
  // as Node holds the connection until it has been consumed.
  const isEmpty = request.method === 'HEAD' || status === 204 || status === 304;
  if (isEmpty) incoming.resume();
  const body = isEmpty ? null : (Readable.toWeb(incoming) as ReadableStream);
  return new Response(body, { status, statusText: incoming.statusMessage ?? '', headers });
}

/** Keeps a process that answers requests in the app's place, and knows whether it does just now. */
export function createStudioHelper({ fork, operations, startData, log, answerMs = 5000 }: HelperParts) {
  const secret = randomBytes(32).toString('hex');
  /** Reads whose answer has not begun. */
  const watched = new Set<AbortController>();
  const lifecycle = createLifecycle((state) => {
    if (state !== 'stalled') return;
    for (const read of watched) read.abort(new Error('The Studio helper stalled.'));
    watched.clear();
  });
  let running: { child: Helper<unknown, unknown>; peer: Peer; port: number; told?: string } | undefined;
  let ends: number[] = [];
  let isPinging = false;

  function start(): void {
    if (lifecycle.now() === 'stopped') return;
    let child: Helper<unknown, unknown>;
    try {
      child = fork();
    } catch {
      return lifecycle.go('startFailed');
    }
    const peer = createPeer(child, operations, (message) => {
      // A late message from a replaced process must not overwrite the port of its successor.
      if (running !== mine) return;
      mine.port = Number((message as { listening?: unknown }).listening) || 0;
      lifecycle.go('listening');
    });
    const mine = (running = { child, peer, port: 0 });
    peer.onHeard(() => running === mine && lifecycle.go('heard'));
    // `secret` is spread in last, so a field of that name in `startData` cannot replace it.
    child.post({ ...startData, secret });
    lifecycle.go('forked');
    void child.ended.then((why) => running === mine && ended(why?.message ?? ''));
  }

  function ended(why: string): void {
    // Shortens the reason to its telling part: "exited with code 1" becomes "code 1". Without a
    // code or signal name the whole reason stays.
    running!.peer.failAll(new Error(`The Studio helper stopped (${/code \d+|SIG\w+/.exec(why)?.[0] ?? why}).`));
    running = undefined;
    log(`[studio helper] stopped ${why}`);
    lifecycle.go('exited');
    ends = ends.filter((at) => Date.now() - at < latelyMs);
    const delayMs = restartDelaysMs[ends.push(Date.now()) - 1];
    // `unref` lets the app quit during the delay. `start` checks for `stopped` again, because a
    // stop may come before the timer fires.
    if (delayMs !== undefined) return void setTimeout(start, delayMs).unref();
    lifecycle.go('gaveUp');
    log('[studio helper] stopped too often; Studio answers in main until relaunch');
  }

  async function ask<Result>(op: string, args: unknown, signal?: AbortSignal): Promise<Result> {
    if (!running) throw new Error('The Studio helper is not running.');
    const late = new AbortController();
    const limit = setTimeout(() => {
      late.abort(new Error('The Studio helper did not answer in time.'));
      lifecycle.go('missed');
    }, answerMs).unref();
    const signals = signal ? AbortSignal.any([signal, late.signal]) : late.signal;
    return running.peer.call<Result>(op, args, signals).finally(() => clearTimeout(limit));
  }

  /** A long request is no stall as long as the helper answers something. */
  async function pingWhileOpen(): Promise<void> {
    isPinging = true;
    // Waits before the first ping, so a read answered within `answerMs` costs none. The loop ends
    // when no read is waiting or a ping fails; the next read starts it again.
    do await wait(answerMs, undefined, { ref: false });
    while (
      watched.size &&
      (await ask('alive', null).then(
        () => true,
        () => false,
      ))
    );
    isPinging = false;
  }

  start();
  return {
    state: lifecycle.now,
    ask,

    /** Only what it does not know yet: a call before every request would cost each a round trip. */
    async tell(snapshot: object, signal: AbortSignal): Promise<void> {
      // The process is held before the call. If it is replaced meanwhile, `told` is marked on the
      // old one, and the new one still gets its state.
      const [mine, text] = [running, JSON.stringify(snapshot)];
      if (mine?.told === text) return;
      await ask('state', snapshot, signal);
      mine!.told = text;
    },

    /** A read ends with its asker. Anything else runs to its end once it is handed on. */
    async forward(request: Request): Promise<Response> {
      const { host, pathname, search } = new URL(request.url);
      const stall = new AbortController();
      const signal = isRead(request) ? AbortSignal.any([request.signal, stall.signal]) : undefined;
      if (signal) watched.add(stall);
      if (signal && !isPinging) void pingWhileOpen();
      // The secret comes last and overrides a header of the same name that the request brought
      // along.
      const headers = { host, ...Object.fromEntries(request.headers), [HELPER_SECRET_HEADER]: secret };
      const to = { host: '127.0.0.1', port: running?.port ?? 0, path: pathname + search };
      return new Promise<Response>((settle, fail) => {
        const sent = send({ ...to, method: request.method, headers, ...(signal && { signal }) });
        sent.on('response', (incoming) => settle(answerOf(request, incoming)));
        // Node reports its own abort error here; the signal's reason tells whether the asker left
        // or the helper stalled.
        sent.on('error', (failure) => fail(signal?.aborted ? (signal.reason as Error) : failure));
        if (request.body)
          Readable.fromWeb(request.body as never)
            .on('error', fail)
            .pipe(sent);
        else sent.end();
      }).finally(() => watched.delete(stall));
    },

    async stop(): Promise<void> {
      const last = running;
      // Cleared before the child ends, so that its end is not taken for a crash and followed by a
      // restart.
      running = undefined;
      lifecycle.go('stop');
      last?.peer.failAll(new Error('The Studio helper stopped.'));
      await last?.child.end();
    },
  };
}

export type StudioHelper = ReturnType<typeof createStudioHelper>;
