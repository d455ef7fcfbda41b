import { platformKind } from '@vantora/studio-contracts/platformWords.ts';
import type { KeyActionId } from './keyActions.data.ts';
import { isLetter, parseKeyCombo } from './parseKeyCombo.ts';
import { keyActionIds, type KeyMap } from './studioKeyMap.ts';

/** What a key event tells; those that a preview's frame passes on hold the same. */
export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey' | 'altKey' | 'ctrlKey' | 'metaKey'>;

/** Whether a press is the combination, on this keyboard. */
export function pressMatches(press: KeyPress, comboText: string, platform: string = navigator.platform): boolean {
  const combo = parseKeyCombo(comboText);
  if (!combo) return false;
  const mac = platformKind(platform) === 'mac';
  const symbol = !combo.named && !isLetter(combo.key);
  return (
    combo.key === keyOfPress(press) &&
    press.metaKey === (combo.meta || (combo.mod && mac)) &&
    press.ctrlKey === (combo.ctrl || (combo.mod && !mac)) &&
    press.altKey === combo.alt &&
    // Whether a symbol needs Shift is the layout's affair.
    (symbol || press.shiftKey === combo.shift)
  );
}

/** The action that a press runs, if any. */
export function actionOfPress(press: KeyPress, map: KeyMap, platform?: string): KeyActionId | null {
  return keyActionIds.find((id) => pressMatches(press, map[id], platform)) ?? null;
}

/** Where the layout types another alphabet, or Option a special character, the key's place stands for its letter. */
export function keyOfPress({ key, code, altKey }: KeyPress): string {
  if (key === ' ') return 'Space';
  if (key.length > 1) return key;
  const place = /^Key([A-Z])$/.exec(code)?.[1];
  return place && (altKey || !/^[\u0020-\u024f]$/.test(key)) ? place.toLowerCase() : key.toLowerCase();
}
