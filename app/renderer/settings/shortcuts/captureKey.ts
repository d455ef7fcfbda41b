/*
 * Judges a single press for an action that waits for a key: give up, keep waiting, explain a
 * refusal, or return the combination as text. The checks run from the general to the particular,
 * and the first that applies decides. Nothing is saved here.
 */
import { keyActions, type KeyActionId } from '@vantora/kit/keys/keyActions.data.ts';
import { comboText, isLetter, parseKeyCombo } from '@vantora/kit/keys/parseKeyCombo.ts';
import { keyOfPress, type KeyPress } from '@vantora/kit/keys/pressMatches.ts';

type Captured =
  | { kind: 'cancel' }
  | { kind: 'nothing' }
  | { kind: 'notice'; text: string }
  | { kind: 'key'; text: string };

/** Keys that only change what others do. */
const modifying = new Set([
  ...['Shift', 'Control', 'Alt', 'Meta', 'AltGraph', 'CapsLock', 'Fn', 'FnLock', 'NumLock', 'ScrollLock'],
  ...['Hyper', 'Super', 'Symbol', 'SymbolLock', 'Process', 'Unidentified'],
]);

/** What one press means while an action waits for its new key. */
export function captureKey(press: KeyPress & { isAltGraph: boolean }, id: KeyActionId): Captured {
  const { key, altKey: alt, ctrlKey, metaKey, shiftKey: shift } = press;
  const mod = ctrlKey || metaKey;
  const notice = (text: string) => ({ kind: 'notice', text }) as const;
  // Comes first, so Tab always leaves. Escape does too, except for the action "cancel", which may
  // have it as its key.
  if (key === 'Tab' || (key === 'Escape' && id !== 'cancel')) return { kind: 'cancel' };
  if (modifying.has(key)) return { kind: 'nothing' };
  const typed = keyOfPress(press);
  if ('letter' in keyActions[id])
    return isLetter(typed) && !mod && !alt && !shift
      ? { kind: 'key', text: typed }
      : notice('This one takes a single letter, with no other key held');
  if (press.isAltGraph) return notice('AltGr types a character, so it cannot run a shortcut');
  if (ctrlKey && alt) return notice('Ctrl and Alt together type a character on some keyboards');
  if (key === 'Dead') return notice('That key only adds an accent');
  const combo = parseKeyCombo(typed);
  if (!combo) return notice('Use a letter, number, symbol or arrow key');
  // Shift+1 arrives as "!", a different character; letters and named keys such as arrows keep
  // their identity under Shift.
  if (shift && !combo.named && !isLetter(typed)) return notice('Shift with a symbol key types another character');
  if ('menu' in keyActions[id] && !mod) return notice('Hold Ctrl or Command with it: this one works while you type');
  const text = comboText({ ...combo, mod, alt, shift });
  // The finished text is parsed once more, so only a combination that can be read back is
  // returned.
  return parseKeyCombo(text) ? { kind: 'key', text } : notice('Use a letter, number, symbol or arrow key');
}
