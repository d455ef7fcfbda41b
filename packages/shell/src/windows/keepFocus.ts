import { setTimeout as wait } from 'node:timers/promises';
import type { DisplayServer } from '../desktop/displayServer.ts';

const opensWithinMs = 5000;

/** Gives the focus back to where the person works now. With `holder`, only while that window has it. */
export async function keepFocus(display: DisplayServer) {
  const tell = (name: string) => display.numbers(display.root, name).catch((): number[] => []);
  const active = async () => (await tell('_NET_ACTIVE_WINDOW'))[0];
  const [before, others] = await Promise.all([active(), tell('_NET_CLIENT_LIST')]);
  // As from a taskbar: the person's own wish, which no window manager puts off.
  const giveBack = async () => before && display.askManager(before, '_NET_ACTIVE_WINDOW', 2);
  return {
    /** From the window that is opening, as soon as it takes it: the person may be typing. */
    async fromNext() {
      for (const end = Date.now() + opensWithinMs; Date.now() < end; await wait(10)) {
        const now = await active();
        if (!now || now === before || others.includes(now)) continue;
        await giveBack();
        return;
      }
    },
    async from(holder: number) {
      if ((await active()) === holder) await giveBack();
    },
  };
}
