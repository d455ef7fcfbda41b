/*
 * Keeps named values and hands each one to the composition over a link, answering with a promise
 * per delivery. A delivery waits in `pending` under its channel until `applied` brings back the
 * same request number, the timer runs out, a newer delivery replaces it, or `abandon` ends it. The
 * values live apart from the deliveries, so a failed or abandoned delivery leaves its value in
 * place for the next `sendAll`.
 */
import type { PreviewEvents } from '@vantora/studio-contracts/preview/messages.ts';
import type { PreviewLink } from './previewLink.ts';

/**
 * One to 64 characters, beginning with a lowercase letter: `lower-third-2` passes, `2-lower-third`
 * does not.
 */
const CHANNEL = /^[a-z][a-z0-9-]{0,63}$/;
/** Milliseconds. */
const LONGEST_DELIVERY = 5_000;

interface Delivery {
  requestId: number;
  timer: ReturnType<typeof setTimeout>;
  resolve: () => void;
  reject: (failure: Error) => void;
}

/** Named values handed to the composition. The last one of each channel is kept and sent again to every new document. */
export function createRuntimeData() {
  const values = new Map<string, unknown>();
  const pending = new Map<string, Delivery>();
  let count = 0;

  const deliver = (link: PreviewLink | undefined, channel: string): Promise<void> =>
    new Promise((resolve, reject) => {
      const before = pending.get(channel);
      clearTimeout(before?.timer);
      before?.resolve(); // a newer value has taken its place
      count += 1;
      const requestId = count;
      const timer = setTimeout(() => {
        pending.delete(channel);
        reject(new Error(`Runtime data delivery timed out after ${LONGEST_DELIVERY}ms`));
      }, LONGEST_DELIVERY);
      // Entered before the send, so that an answer finds its delivery however soon it comes.
      pending.set(channel, { requestId, timer, resolve, reject });
      const sent = values.has(channel)
        ? link?.send('set-runtime-data', { channel, requestId, value: values.get(channel) })
        : link?.send('clear-runtime-data', { channel, requestId });
      if (sent) return;
      clearTimeout(timer);
      pending.delete(channel);
      reject(new Error('Composition iframe is unavailable'));
    });

  return {
    set(link: PreviewLink | undefined, channel: string, value: unknown): Promise<void> {
      if (!CHANNEL.test(channel)) throw new Error(`Invalid Vantora runtime-data channel: ${channel}`);
      // A copy, so that later changes to the caller's object do not reach what `sendAll` sends
      // again.
      values.set(channel, structuredClone(value));
      return deliver(link, channel);
    },
    clear(link: PreviewLink | undefined, channel: string): Promise<void> {
      values.delete(channel);
      return deliver(link, channel);
    },
    sendAll(link: PreviewLink) {
      for (const channel of values.keys()) deliver(link, channel).catch(() => {}); // nobody asked for this one
    },
    abandon() {
      for (const { timer, reject } of pending.values()) {
        clearTimeout(timer);
        reject(new Error('Player disconnected before runtime data was applied'));
      }
      pending.clear();
    },
    applied({ channel, requestId, error }: PreviewEvents['runtime-data-applied']) {
      const delivery = pending.get(channel);
      // An answer to a replaced request is dropped: with request 4 waiting, one for request 3
      // settles nothing.
      if (delivery?.requestId !== requestId) return;
      clearTimeout(delivery.timer);
      pending.delete(channel);
      if (error) delivery.reject(new Error(error));
      else delivery.resolve();
    },
  };
}
