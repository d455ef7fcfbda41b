import { parseKeyCombo } from '@vantora/kit/keys/parseKeyCombo.ts';

/** The keys on the person's desk: where they lie, and what the active layout types with them. */
export interface Keyboard {
  mac: boolean;
  iso: boolean;
  /** The character of each key, without modifiers. */
  layout: ReadonlyMap<string, string>;
}

/** "m" the command key, "c" Control on macOS, "a" Alt, "s" Shift, "g" AltGr. */
export type Modifier = 'm' | 'c' | 'a' | 's' | 'g';

export interface Cap {
  code: string;
  /** In widths of a letter's key. */
  units: number;
  /** Reaches down into the next row. */
  tall?: boolean;
  modifier?: Modifier;
  /** Is drawn, and does nothing here. */
  idle?: string;
}

const letters = (text: string) => text.split('').map((letter) => `Key${letter}`);
const plain = (...codes: string[]): Cap[] => codes.map((code) => ({ code, units: 1 }));

/** Top to bottom; the arrows follow the last row, three units wide. */
export function keyboardRows({ mac, iso }: Pick<Keyboard, 'mac' | 'iso'>, systemKey = ''): Cap[][] {
  const [corner, extra] = mac && iso ? ['IntlBackslash', 'Backquote'] : ['Backquote', 'IntlBackslash'];
  const held = (code: string, modifier: Modifier, units: number): Cap => ({ code, modifier, units });
  return [
    [{ code: 'Escape', units: mac ? 1.5 : 1 }],
    [
      ...plain(corner!, ...'1234567890'.split('').map((digit) => `Digit${digit}`), 'Minus', 'Equal'),
      { code: 'Backspace', units: 2 },
    ],
    [
      { code: 'Tab', units: 1.5 },
      ...plain(...letters('QWERTYUIOP'), 'BracketLeft', 'BracketRight'),
      iso ? { code: 'Enter', units: 1.5, tall: true } : { code: 'Backslash', units: 1.5 },
    ],
    [
      { code: 'CapsLock', units: 1.75, idle: mac ? 'caps lock' : 'Caps' },
      ...plain(...letters('ASDFGHJKL'), 'Semicolon', 'Quote'),
      iso ? { code: 'Backslash', units: 1 } : { code: 'Enter', units: 2.25 },
    ],
    [
      held('ShiftLeft', 's', iso ? 1.25 : 2.25),
      ...plain(...(iso ? [extra!] : []), ...letters('ZXCVBNM'), 'Comma', 'Period', 'Slash'),
      held('ShiftRight', 's', 2.75),
    ],
    mac
      ? [
          { code: 'Fn', units: 1, idle: 'fn' },
          held('ControlLeft', 'c', 1),
          held('AltLeft', 'a', 1),
          held('MetaLeft', 'm', 1.25),
          { code: 'Space', units: 5.5 },
          held('MetaRight', 'm', 1.25),
          held('AltRight', 'a', 1),
        ]
      : [
          held('ControlLeft', 'm', 1.25),
          { code: 'MetaLeft', units: 1, idle: systemKey },
          held('AltLeft', 'a', 1.25),
          { code: 'Space', units: 6 },
          held('AltRight', iso ? 'g' : 'a', 1.25),
          held('ControlRight', 'm', 1.25),
        ],
  ];
}

const american = new Map([
  ...letters('ABCDEFGHIJKLMNOPQRSTUVWXYZ').map((code): [string, string] => [code, code.slice(3).toLowerCase()]),
  ...'0123456789'.split('').map((digit): [string, string] => [`Digit${digit}`, digit]),
  ...Object.entries({ Backquote: '`', Minus: '-', Equal: '=', BracketLeft: '[', BracketRight: ']', Backslash: '\\' }),
  ...Object.entries({ Semicolon: ';', Quote: "'", Comma: ',', Period: '.', Slash: '/' }),
]);
/** Where the American key has its usual place, its symbol with Shift has too. */
const withShift: Record<string, string> = { '?': '/', '{': '[', '}': ']', '+': '=', ':': ';', '<': ',', '>': '.' };

/** Only some browsers tell the layout; without it the American one is drawn. */
export async function readKeyboard(mac: boolean): Promise<Keyboard> {
  const { keyboard } = navigator as { keyboard?: { getLayoutMap?: () => Promise<ReadonlyMap<string, string>> } };
  const told = await keyboard?.getLayoutMap?.().catch(() => undefined);
  const layout = told && told.size > 0 ? told : american;
  return { mac, layout, iso: ['Backslash', 'Semicolon'].some((code) => layout.get(code) !== american.get(code)) };
}

export const americanKeyboard = (mac: boolean): Keyboard => ({ mac, iso: false, layout: american });

/**
 * The key that a combination is pressed with, and the layer of the picture that shows it. A key that the picture lacks is
 * undefined: its action stays in the list, where it can get another.
 */
export function placeKey({ layout, mac }: Keyboard, text: string): { code: string | undefined; layer: string } {
  const { mod, meta, ctrl, alt, shift, named, key } = parseKeyCombo(text)!;
  const find = (typed: string | undefined) => [...layout].find(([, character]) => character === typed)?.[0];
  const direct = named ? key : find(key);
  const code = direct ?? find(withShift[key]);
  const held = [
    (mod || (mac ? meta : ctrl)) && 'm',
    mac && ctrl && 'c',
    alt && 'a',
    (shift || (!direct && code)) && 's',
  ];
  return { code, layer: held.filter(Boolean).join('') };
}
