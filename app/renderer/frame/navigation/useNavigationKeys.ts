/*
 * Turns shortcut keys and the commands of `desktop.nav` into navigation for as long as the calling
 * component is mounted. Both end in the same history and sidebar functions, and one cleanup
 * removes both listeners. The effect runs again when `settings` changes, so the key handler does
 * not work with an old value.
 */
import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import { useEffect } from 'react';

import { holdsCommand } from '../platform.ts';
import { togglePalette } from '../palette/paletteStore.ts';
import { startEmptyProject } from '../project/newProject.ts';
import { noticeChannel } from '../notices/noticeStore.ts';
import type { AppParts } from '../screens/appParts.ts';
import { navigateTo } from './navigateTo.ts';
import { goThroughHistory } from './viewHistory.ts';
import { toggleSidebar } from './viewStore.ts';

/** The app's own window has no menu bar on every system: the page hears the menu's keys itself. */
const commands: Record<string, () => unknown> = {
  '[': () => goThroughHistory(-1),
  ']': () => goThroughHistory(1),
  b: toggleSidebar,
  p: togglePalette,
  k: togglePalette,
  n: () => startEmptyProject((sentence) => noticeChannel('nav').showNotice(sentence, 'error')),
};

export function useNavigationKeys({ settings }: Pick<AppParts, 'settings'>): void {
  useEffect(() => {
    function press(event: KeyboardEvent) {
      // Lower case lets Caps Lock pass: `B` finds `b`. Without settings the comma gives nothing to
      // run and the key is left alone.
      const run = event.key === ',' ? settings && openSettings : commands[event.key.toLowerCase()];
      if (!run || !holdsCommand(event) || event.shiftKey || event.altKey || event.repeat || event.defaultPrevented)
        return;
      // Compared by identity, so both palette keys still pass and can close the palette while it
      // has the keyboard itself.
      if (keyboardTaken() && run !== togglePalette) return;
      event.preventDefault();
      void run();
    }
    // After every other handler: a screen that has a use for the key keeps it.
    window.addEventListener('keydown', press);
    const stop = desktop.nav.onCommand((command) => {
      if (command === 'back') void goThroughHistory(-1);
      if (command === 'forward') void goThroughHistory(1);
      if (command === 'sidebar') toggleSidebar();
    });
    return () => {
      window.removeEventListener('keydown', press);
      stop();
    };
  }, [settings]);
}

function openSettings() {
  void navigateTo({ kind: 'settings' });
}
