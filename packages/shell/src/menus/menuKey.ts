const modifiers = ['Command', 'Control', 'Alt', 'Shift'] as const;

const otherNames: Record<string, string> = {
  commandorcontrol: 'Command',
  cmdorctrl: 'Command',
  cmd: 'Command',
  command: 'Command',
  control: 'Control',
  ctrl: 'Control',
  alt: 'Alt',
  option: 'Alt',
  shift: 'Shift',
  left: 'ArrowLeft',
  right: 'ArrowRight',
  up: 'ArrowUp',
  down: 'ArrowDown',
  return: 'Enter',
  esc: 'Escape',
  '=': 'Plus',
};

/** One spelling for a menu item's key, the same as the pages' watcher gives to a pressed one. */
export function menuKey(key: string, onMac = process.platform === 'darwin'): string {
  const words = key
    .split('+')
    .map((word) => otherNames[word.toLowerCase()] ?? (word.length === 1 ? word.toUpperCase() : word));
  // "Command" is the key that commands have on this system.
  const named = words.map((word) => (word === 'Control' && !onMac ? 'Command' : word));
  const held = modifiers.filter((modifier) => named.includes(modifier));
  return [...held, named.at(-1)].join('+');
}
