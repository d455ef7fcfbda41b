/*
 * Holds the application menu and carries out what is picked, by key or from a menu drawn in a
 * page. For a drawn menu the items are flattened, each row carries its position in that flat list,
 * and the answered index leads back to the item. Both ways end in the same pick, which plays the
 * item's role before calling its own handler.
 */
import type { AppWindow, MenuItem, MenuRole, Menus } from '../types.ts';
import type { DrawnItem } from './drawMenu.ts';
import { menuKey } from './menuKey.ts';

interface MenusParts {
  /** Tells every window which keys belong to the menu. */
  keysChanged: () => void;
  /** Lets a page draw the menu; answers the index of the picked item, or -1. */
  draw: (window: AppWindow, items: DrawnItem[], at?: { x: number; y: number }) => Promise<number>;
  play: (window: AppWindow, role: MenuRole) => Promise<void>;
}

export function createMenus({ keysChanged, draw, play }: MenusParts) {
  let application: MenuItem[] = [];

  const pickable = (items: MenuItem[]) => flatten(items).filter((item) => item.key && !item.keyShownOnly);

  /** What the person sees is what is picked: a hidden or disabled item does nothing. */
  async function pick(item: MenuItem | undefined, window: AppWindow | undefined) {
    if (!item || item.enabled === false || item.visible === false) return;
    if (item.role && window) await play(window, item.role);
    item.pick?.(window);
  }

  const menus: Menus = {
    setApplication(items) {
      application = items;
      keysChanged();
    },
    application: () => application,
    find: (id) => flatten(application).find((item) => item.id === id),
    async popUp(window, items, at) {
      // Hidden items stay in this list, so positions do not depend on what is drawn. An answer of
      // -1 finds no item, and pick then does nothing.
      const all = flatten(items);
      const picked = await draw(window, drawable(items, all), at);
      await pick(all[picked], window);
    },
  };
  return {
    menus,
    keys: () => [...new Set(pickable(application).map((item) => menuKey(item.key!)))],
    // The key must already be in menuKey's spelling. Hidden items are skipped, so a later visible
    // one with the same key can match.
    pickByKey: (window: AppWindow, key: string) =>
      pick(
        pickable(application).find((item) => item.visible !== false && menuKey(item.key!) === key),
        window,
      ),
  };
}

/**
 * A parent comes right before its children: A with B and C inside, followed by D, gives A, B, C,
 * D, so D has index 3.
 */
export function flatten(items: MenuItem[]): MenuItem[] {
  return items.flatMap((item) => [item, ...flatten(item.items ?? [])]);
}

function drawable(items: MenuItem[], all: MenuItem[]): DrawnItem[] {
  return items
    .filter((item) => item.visible !== false)
    .map((item) => ({
      kind: item.kind ?? 'item',
      label: item.label ?? '',
      key: item.key ? showKey(item.key) : '',
      enabled: item.enabled !== false,
      checked: item.checked ?? false,
      index: all.indexOf(item),
      ...(item.items && { items: drawable(item.items, all) }),
    }));
}

/**
 * "CmdOrCtrl+Shift+P" shows as "⌘⇧P" on a Mac and "Ctrl+Shift+P" elsewhere.
 */
function showKey(key: string) {
  const onMac = process.platform === 'darwin';
  const signs: Record<string, string> = onMac
    ? { Command: '⌘', Control: '⌃', Alt: '⌥', Shift: '⇧' }
    : { Command: 'Ctrl' };
  return menuKey(key)
    .split('+')
    .map((word) => signs[word] ?? word)
    .join(onMac ? '' : '+');
}
