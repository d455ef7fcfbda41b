import { VANTORA_BRIDGE_SOURCES } from '@vantora/core/marks.ts';
import type { PreviewCommands, PreviewEvent } from '@vantora/studio-contracts/preview/messages.ts';
import type { PreviewRequests } from '@vantora/studio-contracts/preview/requests.ts';
import { checkAnswer } from './checkAnswer.ts';
import type { FilmEvents } from './filmEvents.ts';
import { guardFocus } from './frameFocus.ts';
import { watchVisits } from './frameVisits.ts';
import { readEvent } from '@vantora/core/frame/readEvent.ts';

type Name = keyof PreviewRequests;
type Arguments<N extends Name> = Parameters<PreviewRequests[N]>;
type Answer<N extends Name> = Awaited<ReturnType<PreviewRequests[N]>> | null;

/** Milliseconds. A frame that computes for longer counts as one that could not. */
const LONGEST_ANSWER = 5_000;
const LONGER: Partial<Record<Name, number>> = { 'soft-reload': 15_000, capture: 15_000 };

const TRANSPORT: readonly (keyof PreviewCommands)[] = ['play', 'pause', 'seek'];

/** The film was stopped for what it did. */
export const FILM_ENDED = 'film_ended';

interface Turn {
  busy: boolean;
  next?: { run: () => void; drop: () => void };
}

/**
 * The one way to a composition, whose frame has an origin of its own. `request` answers null when the frame could not;
 * it never rejects.
 */
export function createPreviewLink(frame: HTMLIFrameElement, tell: (event: PreviewEvent) => void, on: FilmEvents['on']) {
  const waiting = new Map<number, { name: Name; settle: (answer: unknown) => void }>();
  const newest = new Map<string, Turn>();
  /** Whatever it was up to, it is over. */
  const end = (message: string) => {
    frame.remove();
    tell({ source: VANTORA_BRIDGE_SOURCES.preview, type: 'diagnostic', code: FILM_ENDED, details: { message } });
  };
  const focus = guardFocus(frame, () =>
    end('This film took the keys again and again while you were typing, so it was stopped.'),
  );
  const visits = watchVisits(frame, () => end('This film went to another page, which is not opened here.'));
  let count = 0;
  /** The number of the last command that started, stopped or moved the film in this document. */
  let order: number | undefined;

  const heard = (message: MessageEvent<unknown>) => {
    if (!frame.contentWindow || message.source !== frame.contentWindow) return;
    const data = message.data as { source?: unknown; type?: unknown; id?: unknown; result?: unknown } | null;
    if (data?.source !== VANTORA_BRIDGE_SOURCES.preview) return;
    if (data.type === 'answer') {
      const asked = waiting.get(data.id as number);
      asked?.settle(checkAnswer(asked.name, data.result));
      return;
    }
    const event = readEvent(data);
    if (!event) return;
    focus.check();
    visits.heard(event.type);
    if (event.type === 'arrived') order = undefined;
    // A report that has crossed a command would undo it for a moment.
    if (event.type === 'state' && order !== undefined && (event.order ?? order) !== order) return;
    if (event.type === 'arrived') closePort();
    if (event.type === 'ready') {
      forget(); // a new document: nobody will answer for the one before
      if (event.capabilities?.link) openPort();
    }
    tell(event);
  };
  window.addEventListener('message', heard);

  const forget = () => {
    for (const { settle } of [...waiting.values()]) settle(null);
  };

  /** What is posted to a window leaves when this page has drawn its own next picture; through a port it leaves at once. */
  let port: MessagePort | undefined;
  const closePort = () => {
    port?.close();
    port = undefined;
  };
  const openPort = () => {
    closePort();
    const { port1, port2 } = new MessageChannel();
    frame.contentWindow?.postMessage({ type: 'port', source: VANTORA_BRIDGE_SOURCES.host }, '*', [port2]);
    port = port1;
  };

  const post = (message: object) => {
    const signed = { ...message, source: VANTORA_BRIDGE_SOURCES.host };
    if (port) port.postMessage(signed);
    // A sealed frame has no origin to name. What is sent is for the composition alone, and it is the only one there.
    else frame.contentWindow?.postMessage(signed, '*');
    return frame.contentWindow !== null;
  };

  const request = <N extends Name>(name: N, ...args: Arguments<N>): Promise<Answer<N>> =>
    new Promise((resolve) => {
      count += 1;
      const id = count;
      const settle = (answer: unknown) => {
        clearTimeout(timer);
        waiting.delete(id);
        resolve(answer as Answer<N>);
      };
      const timer = setTimeout(() => settle(null), LONGER[name] ?? LONGEST_ANSWER);
      waiting.set(id, { name, settle });
      if (!post({ type: 'request', id, name, args })) settle(null);
    });

  return {
    request,
    on,

    /**
     * For what follows the pointer: one request under way, and of all that come meanwhile only the newest is sent.
     * The others answer null. Requests with the same `key` replace each other.
     */
    requestNewest<N extends Name>(key: string, name: N, ...args: Arguments<N>): Promise<Answer<N>> {
      const turn: Turn = newest.get(key) ?? { busy: false };
      newest.set(key, turn);
      return new Promise((resolve) => {
        const run = async () => {
          turn.busy = true;
          resolve(await request(name, ...args));
          turn.busy = false;
          const { next } = turn;
          delete turn.next;
          next?.run();
        };
        if (!turn.busy) return void run();
        turn.next?.drop();
        turn.next = { run: () => void run(), drop: () => resolve(null) };
      });
    },

    send<Action extends keyof PreviewCommands>(
      action: Action,
      fields: PreviewCommands[Action],
      framesPerSecond = 30,
    ): boolean {
      if (TRANSPORT.includes(action)) order = ++count;
      return post({ ...(fields as object), type: 'control', action, fps: framesPerSecond, order });
    },

    /** Keys reach the composition only while the focus is lent to it. */
    lendFocus: focus.lend,

    close() {
      window.removeEventListener('message', heard);
      focus.stop();
      visits.stop();
      closePort();
      forget();
    },
  };
}

export type PreviewLink = ReturnType<typeof createPreviewLink>;
