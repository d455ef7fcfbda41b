/**
 * Sorts a platform name into one of three kinds and hands out the interface wording for that kind.
 * Both exported functions go through the same classification, so they agree on any input. The
 * wording sits in one constant table, built when the module loads, in which Windows and Linux
 * share their key names.
 */
export type PlatformKind = 'mac' | 'windows' | 'linux';

/** Takes Node's platform names and those that browsers give. */
export function platformKind(platform: string): PlatformKind {
  const name = platform.toLowerCase();
  // Compares in lower case, so "MacIntel" and a user agent with "Macintosh" both land here, as
  // does Node's "darwin".
  if (name === 'darwin' || name.includes('macintosh') || name.startsWith('mac')) return 'mac';
  // `startsWith` takes "win32" without matching the "win" inside "darwin". Whatever is left, such
  // as "freebsd" or an empty string, counts as Linux.
  return name.startsWith('win') || name.includes('windows') ? 'windows' : 'linux';
}

export function notLinux(platform: string): boolean {
  return platformKind(platform) !== 'linux';
}

/**
 * The prefixes end in "+", unlike the Mac ones, so a caller can append a letter directly: "Ctrl+S"
 * or "⌘S".
 */
const ctrlKeys = {
  /** Control, Alt, Shift, the command key, AltGr. */
  modifierKeys: { c: 'Ctrl', a: 'Alt', s: 'Shift', m: 'Ctrl', g: 'AltGr' },
  modifierWords: undefined,
  commandKey: 'Ctrl+',
  shiftCommandKey: 'Ctrl+Shift+',
  undoKey: 'Ctrl+Z',
  redoKey: 'Ctrl+Shift+Z',
};

/**
 * `modifierWords` has no `g`, though `modifierKeys` does.
 */
const macKeys = {
  modifierKeys: { c: '⌃', a: '⌥', s: '⇧', m: '⌘', g: 'AltGr' },
  modifierWords: { c: 'Control', a: 'Option', s: 'Shift', m: 'Command' },
  commandKey: '⌘',
  shiftCommandKey: '⇧⌘',
  undoKey: '⌘Z',
  redoKey: '⇧⌘Z',
};

/**
 * An entry without a word holds an explicit `undefined`, which keeps the property readable on the
 * union of all three; callers must handle it for `systemKey`, `noticeSettings` and
 * `modifierWords`.
 */
const words = {
  mac: {
    ...macKeys,
    system: 'macOS',
    computer: 'Mac',
    shell: 'Terminal',
    prompt: '$',
    enterKey: 'Return',
    systemKey: undefined,
    fileManager: 'Finder',
    show: 'Show in Finder',
    reveal: 'Reveal in Finder',
    trashName: 'Trash',
    trashBody: 'You can put it back from the Trash.',
    folderAccess: 'Allow Vantora under System Settings, Privacy & Security, Files and Folders.',
    noticeOff: 'Notifications are off for Vantora in System Settings.',
    noticePrompt: 'macOS asks whether Vantora may send notifications. Choose Allow.',
    noticeSettings: 'System Settings',
  },
  windows: {
    ...ctrlKeys,
    system: 'Windows',
    computer: 'PC',
    shell: 'Terminal',
    prompt: '>',
    enterKey: 'Enter',
    systemKey: 'Win',
    fileManager: 'File Explorer',
    show: 'Show in File Explorer',
    reveal: 'Show in File Explorer',
    trashName: 'Recycle Bin',
    trashBody: 'You can restore it from the Recycle Bin.',
    folderAccess: 'Allow Vantora under Windows Security, Ransomware protection, Controlled folder access.',
    noticeOff: 'Notifications are off for Vantora in Windows Settings.',
    noticePrompt: 'A test notification is on its way.',
    noticeSettings: 'Settings',
  },
  linux: {
    ...ctrlKeys,
    system: 'Linux',
    computer: 'computer',
    shell: 'your terminal',
    prompt: '$',
    enterKey: 'Enter',
    systemKey: 'Super',
    fileManager: 'Files',
    show: 'Show in folder',
    reveal: 'Show in folder',
    trashName: 'Trash',
    trashBody: 'You can restore it from the Trash.',
    folderAccess: 'Give your user account the right to read this folder.',
    noticeOff: 'Notifications are off on this desktop.',
    noticePrompt: 'A test notification is on its way.',
    noticeSettings: undefined,
  },
};

/** How texts name the parts of the person's system and the keys of their keyboard. */
export function platformWords(platform: string): (typeof words)[PlatformKind] {
  // Returns the shared table entry, not a copy, so changing it would change it for every caller.
  return words[platformKind(platform)];
}
