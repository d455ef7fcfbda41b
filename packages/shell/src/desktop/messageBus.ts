/**
 * Connects to a D-Bus message bus on Linux and turns the library's callbacks into promises. Calls,
 * signal subscriptions and name requests wait for the bus to reply and fail after a time limit,
 * while sending a signal or offering an object returns at once. A bus that cannot be reached is
 * logged and given as undefined, so callers have to manage without one. A connection that is lost
 * later is only marked as gone; nothing here connects again.
 */
interface BusAddress {
  destination: string;
  path: string;
  interface: string;
}

/** Values go as `signature` says, in the D-Bus library's form: a variant is `[signature, value]`. */
export interface MessageBus {
  /**
   * Resolves with the reply's values as a list, even when there is just one. Rejects with the
   * error's name and message, or when no reply comes in time.
   */
  call(to: BusAddress, member: string, signature?: string, body?: unknown[]): Promise<unknown[]>;
  /** Hears a signal from its sender. */
  hear(from: BusAddress, member: string, hear: (body: unknown[]) => void): Promise<void>;
  offer(path: string, description: BusInterface, object: object): void;
  signal(path: string, name: string, member: string, signature?: string, body?: unknown[]): void;
  own(name: string): Promise<void>;
  /**
   * Turns true when the connection fails or ends, and stays so.
   */
  readonly gone: boolean;
  close(): void;
}
export interface BusInterface {
  name: string;
  methods?: Record<string, [string, string]>;
  signals?: Record<string, [string]>;
  properties?: Record<string, string>;
}

type Reply = (failure: { name: string; message: string } | null, ...values: unknown[]) => void;
/**
 * The members of the library's bus that are used here; the import is cast to this shape, so the
 * compiler does not check it against the library.
 */
interface RawBus {
  connection: { on(name: 'error' | 'end' | 'connect', hear: (failure?: Error) => void): void; end(): void };
  signals: { on(name: string, hear: (body: unknown[]) => void): void };
  invoke(message: object, reply: Reply): void;
  mangle(path: string, name: string, member: string): string;
  addMatch(rule: string, reply: Reply): void;
  requestName(name: string, flags: number, reply: Reply): void;
  exportInterface(object: object, path: string, description: BusInterface): void;
  sendSignal(path: string, name: string, member: string, signature?: string, body?: unknown[]): void;
}

/**
 * Holds for each request on its own, not for the connecting.
 */
const answerWithinMs = 5000;

/** The buses of a Linux desktop; undefined where there is none. */
export async function connectBus(
  which: 'session' | 'system',
  log: (line: string) => void,
): Promise<MessageBus | undefined> {
  // The session bus is found through this variable; the system bus is tried without it.
  if (process.platform !== 'linux' || (which === 'session' && !process.env.DBUS_SESSION_BUS_ADDRESS)) return undefined;
  try {
    const dbus = await import('@homebridge/dbus-native');
    // The name becomes sessionBus or systemBus, the library's two functions for connecting.
    const raw = (dbus as unknown as Record<string, () => RawBus>)[`${which}Bus`]!();
    let gone = false;
    // Waiting for the connection lets an early error reach the catch below. The listeners stay on
    // afterwards: a later error then only sets gone, as the promise is already settled.
    await new Promise<void>((done, fail) => {
      raw.connection.on('connect', () => done());
      raw.connection.on('error', (failure) => {
        gone = true;
        fail(failure);
      });
      raw.connection.on('end', () => (gone = true));
    });
    const within = (ask: (reply: Reply) => void) =>
      new Promise<unknown[]>((done, fail) => {
        // A reply that comes after this has no effect, because the promise has already failed.
        const late = setTimeout(() => fail(new Error('The desktop did not answer.')), answerWithinMs);
        ask((failure, ...values) => {
          clearTimeout(late);
          if (failure) fail(new Error(`${failure.name}: ${failure.message}`));
          else done(values);
        });
      });
    return {
      get gone() {
        return gone;
      },
      // Without a signature the body is left out as well, so a call with arguments has to name
      // their types.
      call: (to, member, signature, body) =>
        within((reply) => raw.invoke({ ...to, member, ...(signature && { signature, body }) }, reply)),
      async hear(from, member, hear) {
        // The listener is in place before the bus is asked to deliver, so a signal that follows at
        // once is not missed. The mangled key holds path, interface and member; the sender is
        // named only in the match rule.
        raw.signals.on(raw.mangle(from.path, from.interface, member), hear);
        await within((reply) =>
          raw.addMatch(
            `type='signal',sender='${from.destination}',path='${from.path}',interface='${from.interface}',member='${member}'`,
            reply,
          ),
        );
      },
      offer: (path, description, object) => raw.exportInterface(object, path, description),
      signal: (path, name, member, signature, body) => raw.sendSignal(path, name, member, signature, body),
      async own(name) {
        await within((reply) => raw.requestName(name, 0, reply));
      },
      close: () => raw.connection.end(),
    };
  } catch (failure) {
    log(`[desktop] no ${which} bus: ${String(failure)}`);
    return undefined;
  }
}
