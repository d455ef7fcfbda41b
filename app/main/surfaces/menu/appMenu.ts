/*
 * Turns the given state and callbacks into the list of items for the app's menu, without touching
 * the system itself. Page commands go out through `send`, while appearance, zoom, the guide and
 * quitting use their own callbacks. Check marks and visibility are fixed when the list is built,
 * so a change of state shows only after another build. The `internal` items are the exception to
 * fresh items: the caller's own objects are placed in the list.
 */
import type { MenuItem } from '@vantora/shell/types.ts';
import { CHROMES, type Chrome } from '@vantora/studio-contracts/appearance.ts';
import type { BridgeEvents } from '@vantora/studio-contracts/bridge/desktop.ts';
import type { MenuKeys } from '@vantora/studio-contracts/menuKeys.ts';

export interface AppMenuParts {
  /**
   * A name without a key here gives an item that works by click and shows no key.
   */
  keys: MenuKeys;
  /**
   * The appearance whose radio item is checked.
   */
  chrome: Chrome;
  /**
   * Given by the caller and not read from the process, so a menu for another system can be built
   * anywhere. Only the key shown for Redo depends on it.
   */
  platform: NodeJS.Platform;
  /** To the page of the app's window. */
  send: <Channel extends keyof BridgeEvents>(channel: Channel, command: BridgeEvents[Channel]) => void;
  choose: (chrome: Chrome) => void;
  zoom: (step: 'in' | 'out' | 'reset') => void;
  quit: () => void;
  /**
   * Shows the Connect… item; left out, the item stays hidden.
   */
  connects?: boolean;
  /** Whether Zibbo comes to the desktop; nothing where he cannot. */
  guide?: { isOn: boolean; set: (on: boolean) => void } | undefined;
  /** For the makers; hidden from everybody else. */
  internal?: MenuItem[];
}

/**
 * One object stands in many places of the menu, so changing it would change each of them.
 */
const separator: MenuItem = { kind: 'separator' };
/**
 * The `Record` type makes a new appearance without a label fail to compile.
 */
const looks: Record<Chrome, string> = { system: 'System', paper: 'Light', night: 'Dark' };

/** The app's own menu. Its commands are the page's, which also knows their keys. */
export function appMenu({
  keys,
  chrome,
  platform,
  send,
  choose,
  zoom,
  quit,
  connects = false,
  guide,
  internal = [],
}: AppMenuParts): MenuItem[] {
  const onWindows = platform === 'win32';

  /** The page hears its keys itself, and better: it knows whether a dialog is open and a key is held down. */
  function command(label: string, name: keyof MenuKeys, pick: () => void): MenuItem {
    const key = keys[name];
    // The key is added only if there is one, so the property is absent and not undefined: Back
    // without a key becomes just a label and a pick. `keyShownOnly` keeps the menu from acting on
    // a key that the page also hears, which would run the command twice.
    return { label, pick, ...(key && { key, keyShownOnly: true }) };
  }
  // These items carry a role in place of a pick, so the system does the editing. 'X' becomes
  // `CommandOrControl+X`; Delete is given no key and shows none.
  const text = (label: string, role: MenuItem['role'], key?: string): MenuItem => ({
    label,
    role,
    ...(key && { key: `CommandOrControl+${key}`, keyShownOnly: true }),
  });

  return [
    {
      label: 'File',
      items: [
        { id: 'new-project', ...command('New Project', 'newProject', () => send('file:command', 'new')) },
        command('Open Folder…', 'openFolder', () => send('file:command', 'open')),
        separator,
        command('Find Project…', 'findProject', () => send('file:command', 'find')),
        separator,
        { id: 'settings', ...command('Settings…', 'settings', () => send('settings:open', undefined)) },
        // The page looks for updates as it shows them.
        { id: 'check-for-updates', label: 'Check for Updates…', pick: () => send('settings:open', 'updates') },
        { id: 'mcp-connect', label: 'Connect…', visible: connects, pick: () => send('settings:open', 'agent') },
        ...internal,
        separator,
        { label: 'Quit Vantora', key: 'CommandOrControl+Q', pick: quit },
      ],
    },
    {
      label: 'Edit',
      items: [
        command('Undo', 'undo', () => send('edit:step', 'undo')),
        command('Redo', onWindows ? 'redoAlt' : 'redo', () => send('edit:step', 'redo')),
        separator,
        text('Cut', 'cut', 'X'),
        text('Copy', 'copy', 'C'),
        text('Paste', 'paste', 'V'),
        text('Delete', 'delete'),
        separator,
        text('Select All', 'selectAll', 'A'),
      ],
    },
    {
      label: 'View',
      items: [
        command('Back', 'back', () => send('nav:command', 'back')),
        command('Forward', 'forward', () => send('nav:command', 'forward')),
        command('Toggle Sidebar', 'sidebar', () => send('nav:command', 'sidebar')),
        separator,
        {
          label: 'Appearance',
          items: CHROMES.map((one) => ({
            kind: 'radio',
            id: `appearance-${one}`,
            label: looks[one],
            checked: one === chrome,
            // The check mark is not moved here: it follows `chrome` at the next build.
            pick: () => choose(one),
          })),
        },
        {
          kind: 'checkbox',
          id: 'guide',
          label: 'Zibbo on the Desktop',
          visible: guide !== undefined,
          checked: guide?.isOn === true,
          // Asks for the opposite of the state given at the build: with `isOn` false the click
          // calls `set(true)`. Without a guide the item is hidden and a pick does nothing.
          pick: () => guide?.set(!guide.isOn),
        },
        separator,
        { label: 'Reload', role: 'reload', key: 'CommandOrControl+R' },
        separator,
        { label: 'Actual Size', key: 'CommandOrControl+0', pick: () => zoom('reset') },
        { label: 'Zoom In', key: 'CommandOrControl+Plus', pick: () => zoom('in') },
        { label: 'Zoom Out', key: 'CommandOrControl+-', pick: () => zoom('out') },
        separator,
        { label: 'Full Screen', role: 'fullscreen', key: 'F11' },
      ],
    },
  ];
}
