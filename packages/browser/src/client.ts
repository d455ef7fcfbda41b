import { EventEmitter } from 'node:events';
import type { Duplex } from 'node:stream';

import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Off = () => void;

/** The browser itself, or one page or worker in it. The browser silently ignores parameters that it does not know. */
export interface Session {
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']>;
  on<Name extends keyof Events>(
    name: Name,
    hear: (event: Events[Name] extends [infer Event] ? Event : undefined) => void,
  ): Off;
  /** Ends when the page is gone or the browser has ended; open calls fail then, as they do when the page crashes. */
  readonly gone: AbortSignal;
}

export interface Client extends Session {
  /** For a target that was attached with `flatten: true`. */
  session(id: string): Session;
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: Record<string, unknown>;
  result?: unknown;
  error?: { message: string; data?: string };
}

const crash = 'the page has crashed';

/** Speaks the debugging protocol over the browser's pipes: messages are JSON, each ended by a zero byte. */
export function connect(input: Duplex, output: Duplex): Client {
  const sessions = new Map<string, ReturnType<typeof createSession>>();
  let lastId = 0;

  function createSession(sessionId?: string) {
    const events = new EventEmitter().setMaxListeners(0);
    const open = new Map<number, { method: string; done: (result: never) => void; fail: (failure: Error) => void }>();
    const gone = new AbortController();
    let crashed = false;
    const failOpen = (why: string) => {
      for (const { method, fail } of open.values()) fail(new Error(`${method}: ${why}`));
      open.clear();
    };
    const session: Session = {
      gone: gone.signal,
      send: (method, ...[params]) =>
        new Promise((done, fail) => {
          if (gone.signal.aborted) return fail(new Error(`${method}: ${gone.signal.reason}`));
          // Only another load revives a crashed page; it would answer nothing else.
          if (crashed && method !== 'Page.reload' && method !== 'Page.navigate')
            return fail(new Error(`${method}: ${crash}`));
          crashed = false;
          const id = ++lastId;
          open.set(id, { method, done, fail });
          input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
        }),
      on(name, hear) {
        events.on(name, hear);
        return () => void events.off(name, hear);
      },
    };
    return {
      session,
      take({ id, method, params, result, error }: Message) {
        if (id === undefined) {
          if (method === 'Inspector.targetCrashed') {
            crashed = true;
            failOpen(crash);
          }
          // Frames of other sites are told of by the page that they are in.
          if (method === 'Target.detachedFromTarget') endSession(String(params?.sessionId));
          events.emit(method!, params);
          return;
        }
        const call = open.get(id);
        open.delete(id);
        if (error) call?.fail(new Error(`${call.method}: ${error.message}${error.data ? ` (${error.data})` : ''}`));
        else call?.done(result as never);
      },
      end(why: string) {
        gone.abort(why);
        failOpen(why);
      },
    };
  }

  function endSession(id: string) {
    sessions.get(id)?.end('the page is gone');
    sessions.delete(id);
  }

  const root = createSession();

  let parts: Buffer[] = [];
  output.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      parts.push(chunk.subarray(start, end));
      const message = JSON.parse(Buffer.concat(parts).toString()) as Message;
      parts = [];
      start = end + 1;
      (message.sessionId ? sessions.get(message.sessionId) : root)?.take(message);
    }
    if (start < chunk.length) parts.push(chunk.subarray(start));
  });
  output.on('close', () => {
    for (const { end } of [...sessions.values(), root]) end('the browser has ended');
  });

  return Object.assign(root.session, {
    session(id: string) {
      const known = sessions.get(id) ?? createSession(id);
      sessions.set(id, known);
      return known.session;
    },
  });
}
