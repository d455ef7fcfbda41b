import type { DisplayServer } from '../desktop/displayServer.ts';

/**
 * A window that opens takes the focus from where the person works. Answers what gives it back; with `holder`, only as long
 * as that window has it.
 */
export async function keepFocus(display: DisplayServer | undefined): Promise<(holder?: number) => Promise<void>> {
  const active = async () => (display ? display.numbers(display.root, '_NET_ACTIVE_WINDOW').catch(() => []) : []);
  const [before] = await active();
  return async (holder) => {
    if (!before || (holder !== undefined && (await active())[0] !== holder)) return;
    // As from a taskbar: the person's own wish, which no window manager puts off.
    await display!.askManager(before, '_NET_ACTIVE_WINDOW', 2);
  };
}
