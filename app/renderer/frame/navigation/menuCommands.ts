import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import { DEFAULT_MENU_KEYS, type MenuKeys } from '@vantora/studio-contracts/menuKeys.ts';
import { noticeChannel } from '../notices/noticeStore.ts';
import { togglePalette } from '../palette/paletteStore.ts';
import { holdsCommand } from '../platform.ts';
import { openLinkedProject } from '../project/linkedProject.ts';
import { importFolder, startProject } from '../project/newProject.ts';
import { navigateTo } from './navigateTo.ts';
import { goThroughHistory } from './viewHistory.ts';
import { toggleSidebar } from './viewStore.ts';

const tellError = (sentence: string) => noticeChannel('nav').showNotice(sentence, 'error');

const commands = {
  back: () => goThroughHistory(-1),
  forward: () => goThroughHistory(1),
  sidebar: toggleSidebar,
  newProject: () => startProject(tellError),
  openFolder: () => importFolder(tellError),
  findProject: togglePalette,
  settings: () => navigateTo({ kind: 'settings' }),
} satisfies Partial<Record<keyof MenuKeys, () => unknown>>;

const fileCommands = { new: commands.newProject, open: commands.openFolder, find: commands.findProject };

/** What the app's menu sends, and its keys, for not every system gives the window a menu. */
export function followMenu(): () => void {
  // After every other handler: a screen that has a use for the key keeps it.
  window.addEventListener('keydown', runByKey);
  const stops = [
    desktop.nav.onCommand((command) => void commands[command]()),
    desktop.file.onCommand((command) => void fileCommands[command]()),
    desktop.settings.onOpen((section) => void navigateTo({ kind: 'settings', ...(section && { section }) })),
    desktop.ui.onNavigate((address) => void openLinkedProject(address)),
  ];
  return () => {
    window.removeEventListener('keydown', runByKey);
    for (const stop of stops) stop();
  };
}

function runByKey(event: KeyboardEvent) {
  if (!holdsCommand(event) || event.shiftKey || event.altKey || event.repeat || event.defaultPrevented) return;
  const pressed = `CommandOrControl+${event.key.toUpperCase()}`;
  const names = Object.keys(commands) as (keyof typeof commands)[];
  const name = names.find((one) => DEFAULT_MENU_KEYS[one] === pressed);
  if (!name) return;
  event.preventDefault();
  // Another palette key closes the palette; everything else waits until the dialog or menu above the page is gone.
  if (name === 'findProject' || !keyboardTaken()) void commands[name]();
}
