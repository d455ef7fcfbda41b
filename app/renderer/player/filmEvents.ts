import type { PreviewEvent, PreviewEvents } from '@vantora/studio-contracts/preview/messages.ts';

/** What the film on the screen says, whichever frame it runs in at the time. */
export function createFilmEvents() {
  const listeners = new Map<string, Set<(event: never) => void>>();
  return {
    tell(event: PreviewEvent) {
      for (const listener of listeners.get(event.type) ?? []) listener(event as never);
    },
    /** Returns its stop. */
    on<Type extends keyof PreviewEvents>(type: Type, listener: (event: PreviewEvents[Type]) => void): () => void {
      const all = listeners.get(type) ?? new Set();
      listeners.set(type, all.add(listener));
      return () => all.delete(listener);
    },
  };
}

export type FilmEvents = ReturnType<typeof createFilmEvents>;
