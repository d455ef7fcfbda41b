/** One press: a key with the modifiers that are held. `mod` is Command on macOS and Control elsewhere. */
export interface KeyCombo {
  mod: boolean;
  meta: boolean;
  ctrl: boolean;
  shift: boolean;
  alt: boolean;
  /** A named key as browsers call it (the space bar is "Space"), else one character in lower case. */
  key: string;
  named: boolean;
}

const namedKeys = new Set([
  ...['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End', 'PageUp', 'PageDown'],
  ...['Space', 'Enter', 'Escape', 'Tab', 'Backspace', 'Delete'],
  ...Array.from({ length: 12 }, (_, index) => `F${index + 1}`),
]);
const modifiers = { mod: 'mod', cmd: 'meta', ctrl: 'ctrl', shift: 'shift', alt: 'alt' } as const;

/** Reads "mod+shift+k". Null for what no keyboard can give everywhere: Alt with Control types a character on some. */
export function parseKeyCombo(text: string): KeyCombo | null {
  const plus = text.slice(0, -1).lastIndexOf('+');
  const key = text.slice(plus + 1);
  const named = namedKeys.has(key);
  if (!named && key.length !== 1) return null;

  const combo = {
    mod: false,
    meta: false,
    ctrl: false,
    shift: false,
    alt: false,
    named,
    key: named ? key : key.toLowerCase(),
  };
  for (const word of plus < 0 ? [] : text.slice(0, plus).toLowerCase().split('+')) {
    if (!Object.hasOwn(modifiers, word)) return null;
    combo[modifiers[word as keyof typeof modifiers]] = true;
  }
  if (combo.shift && !named && !isLetter(key)) return null;
  if (combo.alt && (combo.ctrl || combo.mod)) return null;
  return combo;
}

/** Equal combinations give equal texts. */
export function comboText({ mod, meta, ctrl, alt, shift, key }: KeyCombo): string {
  return [mod && 'mod', meta && 'cmd', ctrl && 'ctrl', alt && 'alt', shift && 'shift', key].filter(Boolean).join('+');
}

export function isLetter(key: string): boolean {
  return /^\p{L}$/u.test(key);
}
