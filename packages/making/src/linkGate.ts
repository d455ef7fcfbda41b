import { setTimeout as wait } from 'node:timers/promises';
import type { Response } from 'undici';

const mostTries = 3;

/** The service takes one account's imports one after another, and none while it has had enough. One for the whole app. */
export function createLinkGate(quietMs = 60_000) {
  let starts: Promise<unknown> = Promise.resolve();
  let quietUntil = 0;

  async function send(request: () => Promise<Response>, signal: AbortSignal): Promise<Response> {
    for (let tries = 1; ; tries++) {
      await wait(Math.max(0, quietUntil - Date.now()), undefined, { signal });
      const response = await request();
      if (response.status !== 429) return response;
      quietUntil = Date.now() + quietMs;
      if (tries === mostTries) return response;
      await response.body?.cancel();
    }
  }

  return {
    send(request: () => Promise<Response>, signal: AbortSignal): Promise<Response> {
      const mine = starts.then(() => send(request, signal));
      starts = mine.catch(() => undefined);
      return mine;
    },
    /** When the next import may begin, as a time of day. */
    opensAt: () => new Date(quietUntil).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' }),
  };
}

export type LinkGate = ReturnType<typeof createLinkGate>;
