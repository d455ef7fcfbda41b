import { pressMatches } from '@vantora/kit/keys/pressMatches.ts';
import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import type { MenuKeys } from '@vantora/studio-contracts/menuKeys.ts';
import { noticeChannel } from '../notices/noticeStore.ts';
import { togglePalette } from '../palette/paletteStore.ts';
import { keysNow } from '../personKeys.ts';
import { openLinkedProject } from '../project/linkedProject.ts';
import { importFolder, startProject } from '../project/newProject.ts';
import { navigateTo } from './navigateTo.ts';
import { goThroughHistory } from './viewHistory.ts';
import { toggleSidebar } from './viewStore.ts';

const tellError = (sentence: string) => noticeChannel('nav').showNotice(sentence, 'error');

/** Undo and redo are the film's. */
type Commands = Record<Exclude<keyof MenuKeys, 'undo' | 'redo' | 'redoAlt'>, () => unknown>;

/** What the app's menu sends, and its keys, for not every system gives the window a menu. */
export function followMenu({ hasSettings }: { hasSettings: boolean }): () => void {
  const openSettings = (section?: string) =>
    hasSettings
      ? navigateTo({ kind: 'settings', ...(section && { section }) })
      : noticeChannel('nav').showNotice('This version of Vantora has no settings.');
  const commands = {
    back: () => goThroughHistory(-1),
    forward: () => goThroughHistory(1),
    sidebar: toggleSidebar,
    newProject: () => startProject(tellError),
    openFolder: () => importFolder(tellError),
    findProject: togglePalette,
    settings: () => openSettings(),
  } satisfies Commands;
  const fileCommands = { new: commands.newProject, open: commands.openFolder, find: commands.findProject };
  const press = (event: KeyboardEvent) => runByKey(event, commands);

  // After every other handler: a screen that has a use for the key keeps it.
  window.addEventListener('keydown', press);
  const stops = [
    desktop.nav.onCommand((command) => void commands[command]()),
    desktop.file.onCommand((command) => void fileCommands[command]()),
    desktop.settings.onOpen((section) => void openSettings(section)),
    desktop.ui.onNavigate((address) => void openLinkedProject(address)),
  ];
  return () => {
    window.removeEventListener('keydown', press);
    for (const stop of stops) stop();
  };
}

function runByKey(event: KeyboardEvent, commands: Commands) {
  if (event.ctrlKey && event.key === 'Tab' && !event.defaultPrevented && !keyboardTaken()) {
    event.preventDefault();
    return togglePalette();
  }
  if (event.repeat || event.defaultPrevented) return;
  const keys = keysNow();
  const name = (Object.keys(commands) as (keyof typeof commands)[]).find((one) => pressMatches(event, keys[one]));
  if (!name) return;
  event.preventDefault();
  // Another palette key closes the palette; everything else waits until the dialog or menu above the page is gone.
  if (name === 'findProject' || !keyboardTaken()) void commands[name]();
}
