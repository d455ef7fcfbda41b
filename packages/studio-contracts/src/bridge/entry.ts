/** `call` is answered; `send` is one-way from the page; `event` is one-way to the pages. */
export type EntryKind = 'call' | 'send' | 'event';

/** `shape` never holds a value: it carries the types of arguments and answer. */
export interface Entry<Kind extends EntryKind, Shape> {
  kind: Kind;
  /** A page in an ordinary browser tab may use it too. */
  tab: boolean;
  shape?: Shape;
}

// oxlint-disable-next-line typescript/no-explicit-any -- any function fits; the table keeps its exact type
type AnyFunction = (...args: any[]) => unknown;

export function call<Shape extends AnyFunction>({ tab = false } = {}): Entry<'call', Shape> {
  return { kind: 'call', tab };
}

export function send<Shape extends AnyFunction>({ tab = false } = {}): Entry<'send', Shape> {
  return { kind: 'send', tab };
}

export function event<Payload>({ tab = false } = {}): Entry<'event', (payload: Payload) => void> {
  return { kind: 'event', tab };
}

/** Who asks: an app window, or a browser tab whose session may be bound to one project. */
export interface CallEvent {
  sender: { kind: 'window'; windowId: string } | { kind: 'tab'; sessionId: string; projectPath?: string };
  /** Ends when the asking page is gone. */
  signal: AbortSignal;
}

/** The handlers that serve one area of the bridge; a missing or mistyped one does not compile. */
export type Handlers<Table> = {
  [
    Channel in keyof Table as Table[Channel] extends { kind: 'call' | 'send' } ? Channel : never
  ]: Table[Channel] extends {
    shape?: (...args: infer Args) => infer Answer;
  }
    ? (event: CallEvent, ...args: Args) => Answer | Promise<Answer>
    : never;
};

/** What each event of an area carries, by channel. */
export type Payloads<Table> = {
  [Channel in keyof Table as Table[Channel] extends { kind: 'event' } ? Channel : never]: Table[Channel] extends {
    shape?: (payload: infer Payload) => void;
  }
    ? Payload
    : never;
};
