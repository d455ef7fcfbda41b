/**
 * Lets two processes call each other's operations over one port. `call` numbers its message and
 * parks the promise in `open`; on the other side `carryOut` runs the operation and posts an answer
 * with the same id, which settles it. Both sides count from 1 without a clash, since an answer is
 * looked up only among the receiver's own calls. Other messages go to `onOther`.
 */
type Call = { call: true; id: number; op: string; args: unknown };
type Answer = { answer: true; id: number } & ({ ok: true; result: unknown } | { ok: false; error: string });

export interface Port {
  post: (message: unknown) => void;
  onMessage: (hear: (message: unknown) => void) => void;
}

export type Operations = Record<string, (args: never) => unknown>;

/** Calls and answers between two processes, both ways over one port. */
export function createPeer(port: Port, operations: Operations, onOther: (message: unknown) => void = () => {}) {
  const open = new Map<number, { settle: (result: unknown) => void; fail: (failure: unknown) => void }>();
  let last = 0;
  let heard = () => {};

  async function carryOut({ id, op, args }: Call): Promise<Answer> {
    try {
      // Inherited names such as `toString` would otherwise be found and run as operations.
      if (!Object.hasOwn(operations, op)) throw new Error(`Unknown operation: ${op}`);
      return { answer: true, id, ok: true, result: await operations[op]!(args as never) };
    } catch (failure) {
      return { answer: true, id, ok: false, error: failure instanceof Error ? failure.message : String(failure) };
    }
  }

  port.onMessage((value) => {
    // Any message is a sign of life, so this comes before its kind is looked at.
    heard();
    const message = (value ?? {}) as Call | Answer | object;
    if ('call' in message) return void carryOut(message).then(port.post);
    if (!('answer' in message)) return onOther(message);
    // After an abort the entry is gone, and the late answer is dropped.
    const asked = open.get(message.id);
    return message.ok ? asked?.settle(message.result) : asked?.fail(new Error(message.error));
  });

  return {
    async call<Result>(op: string, args: unknown, signal?: AbortSignal): Promise<Result> {
      // A signal that has already fired sends no further event, so the listener below would miss
      // it.
      signal?.throwIfAborted();
      const id = ++last;
      // Ends only the waiting; the other side is not told and carries the operation out.
      const leave = () => open.get(id)?.fail(signal!.reason);
      signal?.addEventListener('abort', leave, { once: true });
      try {
        return (await new Promise<unknown>((settle, fail) => {
          open.set(id, { settle, fail });
          port.post({ call: true, id, op, args } satisfies Call);
        })) as Result;
      } finally {
        open.delete(id);
        signal?.removeEventListener('abort', leave);
      }
    },
    onHeard: (hear: () => void) => void (heard = hear),
    failAll(failure: Error) {
      // Each entry is deleted later, in the `finally` of its own call, so the map does not change
      // during this loop.
      for (const { fail } of open.values()) fail(failure);
    },
  };
}

export type Peer = ReturnType<typeof createPeer>;
