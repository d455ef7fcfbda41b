import type { Opening } from '@vantora/studio-contracts/bridge/areas/launch.ts';

/** What is open sooner needs no word. */
const patienceMs = 200;

/** What a launch is opening, for the page that covers the window meanwhile. Of several the latest is shown. */
export function createOpeningSplash(tell: (opening: Opening | null) => void) {
  const shown = new Map<symbol, Opening>();
  const current = () => [...shown.values()].at(-1) ?? null;

  return {
    current,
    begin(name: string) {
      const key = Symbol(name);
      let isOver = false;
      /** `fraction`: 0 to 1. */
      function advance(fraction: number) {
        clearTimeout(waiting);
        if (isOver) return;
        shown.set(key, { name, fraction });
        tell(current());
      }
      const waiting = setTimeout(advance, patienceMs, 0.3).unref();
      return {
        advance,
        end() {
          clearTimeout(waiting);
          isOver = true;
          if (shown.delete(key)) tell(current());
        },
      };
    },
  };
}
