/*
 * Turns a combination's text into the key caps to press, with the platform's own signs and order.
 * Both functions read the platform the same way, so the caps and the sign that joins them agree.
 */
import { platformKind } from '@vantora/studio-contracts/platformWords.ts';
import { parseKeyCombo } from './parseKeyCombo.ts';

const arrows = { ArrowLeft: '←', ArrowRight: '→', ArrowUp: '↑', ArrowDown: '↓' };
const macKeys: Record<string, string> = { ...arrows, Backspace: '⌫', Delete: '⌦', Enter: '↩', Escape: 'esc', Tab: '⇥' };
const otherKeys: Record<string, string> = { ...arrows, Escape: 'Esc' };

/** The caps to press, in the order of the platform: ["⇧", "⌘", "K"], ["Ctrl", "Shift", "K"]. */
export function comboCaps(text: string, platform: string = navigator.platform): string[] {
  const combo = parseKeyCombo(text);
  // Text that cannot be parsed gives no caps, and so an empty string from showCombo.
  if (!combo) return [];
  const { mod, meta, ctrl, alt, shift, key, named } = combo;
  const mac = platformKind(platform) === 'mac';
  // Modifiers that are one physical key on the platform share one cap: KeyCaps uses the caps as
  // React keys, so none may repeat.
  const held = mac
    ? [ctrl && '⌃', alt && '⌥', shift && '⇧', (mod || meta) && '⌘']
    : [(mod || ctrl) && 'Ctrl', meta && 'Meta', alt && 'Alt', shift && 'Shift'];
  // "Home" is in neither table and stays as it is; "k" becomes "K".
  const cap = (mac ? macKeys : otherKeys)[key] ?? (named ? key : key.toUpperCase());
  return [...held.filter((modifier) => modifier !== false), cap];
}

/** The combination as menus and hints write it: "⇧⌘K", "Ctrl+Shift+K". */
export function showCombo(text: string, platform: string = navigator.platform): string {
  return comboCaps(text, platform).join(platformKind(platform) === 'mac' ? '' : '+');
}
