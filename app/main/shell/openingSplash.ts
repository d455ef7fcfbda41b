import { PAGE_PHASE, type Opening } from '@vantora/studio-contracts/bridge/areas/launch.ts';
import { setTimeout as wait } from 'node:timers/promises';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/** What is open sooner needs no word. */
const patienceMs = 200;
/** A page that cannot show the project says why, and must be seen for that. */
const showsWithinMs = 5000;

/** What is on its way to the window, which it covers meanwhile. Of several the latest is shown. */
export const openingSplashOf = oncePerApp(({ emit, mainWindow }: Host) => {
  const shown = new Map<symbol, Opening>();
  const current = () => [...shown.values()].at(-1) ?? null;
  const tell = () => emit('launch:openingChanged', current());

  function begin(name: string) {
    const key = Symbol(name);
    let isOver = false;
    /** `part`: of what comes before the project's page, 0 to 1. */
    function advance(part: number) {
      clearTimeout(waiting);
      if (isOver) return;
      shown.set(key, { name, fraction: part * PAGE_PHASE });
      tell();
    }
    const waiting = setTimeout(advance, patienceMs, 0.6).unref();
    return {
      advance,
      end() {
        clearTimeout(waiting);
        isOver = true;
        if (shown.delete(key)) tell();
      },
    };
  }

  async function whenShown(id: string) {
    await mainWindow.opened;
    const givesUpAt = Date.now() + showsWithinMs;
    while (Date.now() < givesUpAt && (await mainWindow.shown.get()) !== id) await wait(50, undefined, { ref: false });
  }

  return {
    current,
    begin,
    /** The window is led to the project now. */
    coverUntilShown: (id: string, { end }: Pick<ReturnType<typeof begin>, 'end'>): void =>
      void whenShown(id).finally(end),
  };
});
