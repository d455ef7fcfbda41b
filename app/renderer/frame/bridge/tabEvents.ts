import { readTabEvents, tabBridgePaths } from '@vantora/shared/tabBridge.ts';

export type Listen = (channel: string, listener: (payload: unknown) => void) => () => void;

const pauseMs = 1000;

/** One stream for the whole tab, opened with the first listener and opened again whenever it breaks off. */
export function hearTabEvents(): Listen {
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  let reading = false;

  function hear(channel: string, payload: unknown) {
    // Each on its own: one that throws would end the stream for all.
    for (const listener of [...(listeners.get(channel) ?? [])]) queueMicrotask(() => listener(payload));
  }

  async function read() {
    for (;;) {
      try {
        const answer = await fetch(tabBridgePaths.events);
        // The session has ended: only a new link helps, and the next call says so.
        if (answer.status === 401 || answer.status === 403) return;
        if (answer.ok && answer.body) await readTabEvents(answer.body, hear);
      } catch (failure) {
        console.warn('[tab bridge] events broke off', failure);
      }
      await new Promise((resolve) => setTimeout(resolve, pauseMs));
    }
  }

  return (channel, listener) => {
    const own = (payload: unknown) => listener(payload);
    const heard = listeners.get(channel) ?? new Set();
    listeners.set(channel, heard.add(own));
    if (!reading) {
      reading = true;
      void read().finally(() => (reading = false));
    }
    return () => heard.delete(own);
  };
}
