import { DEFAULT_MENU_KEYS, type MenuKeys } from '@vantora/studio-contracts/menuKeys.ts';
import { parseKeyCombo } from './parseKeyCombo.ts';
import type { KeyMap } from './studioKeyMap.ts';

/** The keys of the app's menu as its accelerators. Those that no action of the key map has never change. */
export function menuKeysOf(keys: KeyMap): MenuKeys {
  const own = Object.keys(DEFAULT_MENU_KEYS).flatMap((name) => {
    const combo = parseKeyCombo((keys as Record<string, string>)[name] ?? '');
    if (!combo) return [];
    const { mod, meta, ctrl, alt, shift, named, key } = combo;
    const held = [mod && 'CommandOrControl', meta && 'Command', ctrl && 'Control', alt && 'Alt', shift && 'Shift'];
    return [[name, [...held.filter(Boolean), named ? key.replace('Arrow', '') : key.toUpperCase()].join('+')]];
  });
  return { ...DEFAULT_MENU_KEYS, ...Object.fromEntries(own) };
}
