/*
 * Turns a menu role into one call on the given window. Both reload roles end in the same
 * `reload()`, and the fullscreen role toggles: a window already in that state goes back to normal.
 */
import type { AppWindow, MenuRole } from '../types.ts';

/** What a menu item does that belongs to the browser or the shell. */
export async function playRole(window: AppWindow, role: MenuRole): Promise<void> {
  switch (role) {
    case 'reload':
    case 'forceReload':
      return window.reload();
    case 'fullscreen':
      return window.place({ state: window.placed.state === 'fullscreen' ? 'normal' : 'fullscreen' });
    case 'minimize':
      return window.place({ state: 'minimized' });
    case 'close':
      await window.close({ ask: true });
      return;
    case 'undo':
    case 'redo':
    case 'cut':
    case 'copy':
    case 'paste':
    case 'delete':
    case 'selectAll':
      return window.textStep(role);
  }
}
