/*
 * Builds a shell through `joinShell` whose surroundings write what they are asked into one
 * `recording` object and never touch the real desktop. Calls from the app flow through dialogs,
 * menus and desktop into that object; what flows back comes from `answer`, `click`, `close`,
 * `pick` and `wake`, which a test sets or calls. Theme and hearers live in the closure, so two
 * shells made here share nothing through it.
 */
import { mkdir, rename } from 'node:fs/promises';
import { basename, join } from 'node:path';

import { flatten } from './menus/menus.ts';
import { joinShell } from './shell.ts';
import type {
  MenuItem,
  MessageOptions,
  Notice,
  OpenOptions,
  SaveOptions,
  Shell,
  ShellOptions,
  Theme,
  Tray,
} from './types.ts';

/**
 * The `ask` tag lets an `answer` function narrow to the options of the dialog it is given.
 */
type AskedDialog =
  | ({ ask: 'message' } & MessageOptions)
  | ({ ask: 'open' } & OpenOptions)
  | ({ ask: 'save' } & SaveOptions);

export interface Recording {
  dialogs: AskedDialog[];
  /**
   * Plays the person: answers a message with the label of a button, the others with paths. Undefined closes the
   * dialog, as does everybody until this is set.
   */
  answer: (dialog: AskedDialog) => string | string[] | undefined | Promise<string | string[] | undefined>;
  /**
   * `click` and `close` both settle the notice's `ended`; whichever comes first counts.
   */
  notices: (Notice & { click(): void; close(): void })[];
  /** The newest menu that popped up over a page. */
  popUp: MenuItem[] | undefined;
  tray: Tray | undefined;
  iconCount: number;
  /** What left the app, in order. */
  outside: { to: 'address' | 'path' | 'reveal' | 'trash'; target: string }[];
  clipboard: Map<string, Uint8Array>;
  /** Picks the item of that label in a menu, as a click does. */
  pick(menu: MenuItem[] | undefined, label: string): void;
  wake(): void;
}

/**
 * The same shell for tests and for computers without a display: its windows are real pages with their real bridge that
 * nobody sees; dialogs, menus, notices, tray and all that leaves the app are recorded, and answered by a test.
 */
export function createRecordingShell(options: ShellOptions): Shell & { recording: Recording } {
  // A set, so a function added twice is called once, and one way out removes it.
  const wakeHearers = new Set<() => void>();
  const darkHearers = new Set<(dark: boolean) => void>();
  let theme: Theme = 'system';
  // Nobody's system is consulted: 'system' counts as light.
  const dark = () => theme === 'dark';

  const recording: Recording = {
    dialogs: [],
    answer: () => undefined,
    notices: [],
    popUp: undefined,
    tray: undefined,
    iconCount: 0,
    outside: [],
    clipboard: new Map(),
    pick(menu, label) {
      // `visible` and `enabled` count as true unless they are exactly false. A hidden item is
      // treated as missing and throws, while a disabled one is found and then does nothing.
      const item = flatten(menu ?? []).find((one) => one.label === label && one.visible !== false);
      if (!item) throw new Error(`The menu has no "${label}".`);
      if (item.enabled !== false) item.pick?.(shell.windows.focused());
    },
    wake: () => wakeHearers.forEach((hear) => hear()),
  };
  // Makes one recorder for each way out of the app; `void` lets its promise resolve to nothing.
  const note = (to: Recording['outside'][number]['to']) => async (target: string) =>
    void recording.outside.push({ to, target });
  const ask = async (dialog: AskedDialog) => {
    // Recorded before it is answered, so a test can look at a dialog whose answer is still
    // pending. `answer` is read anew for each dialog and may be replaced between two.
    recording.dialogs.push(dialog);
    return recording.answer(dialog);
  };

  const shell = joinShell(options, {
    visible: false,
    displayServer: async () => undefined,
    // `joinShell` answers for 'windows' and 'hiddenPages' itself; what is in neither place, such
    // as 'overlay', is reported as impossible.
    can: (what) => ['dialogs', 'notices', 'tray', 'idle'].includes(what),
    start: async () => {},
    lookAround: async () => {},
    stop: async () => {},
    theme: { dark, onDark: (hear) => void darkHearers.add(hear) },
    // Ends at once without a choice; a test picks afterwards by handing `recording.popUp` to
    // `pick`.
    async popUp(window, items) {
      recording.popUp = items;
    },
    dialogs: {
      async message(message) {
        // With the buttons Save, Discard and Cancel, `cancel` becomes 2: an undefined answer gives
        // 2, and "Discard" gives 1.
        const { buttons = ['OK'], cancel = buttons.length - 1 } = message;
        const label = await ask({ ask: 'message', ...message });
        // Without this an unknown label would come back as button -1, from `indexOf`.
        if (label !== undefined && !buttons.includes(String(label)))
          throw new Error(`"${message.message}" has no button "${label}".`);
        return { button: label === undefined ? cancel : buttons.indexOf(String(label)) };
      },
      // Undefined becomes an empty list, one path a list of one, and a list stays as it is.
      open: async (open = {}) => [(await ask({ ask: 'open', ...open })) ?? []].flat(),
      save: async (save) => [await ask({ ask: 'save', ...save })].flat()[0],
    },
    desktop: {
      notify(notice) {
        // The promise runs its function at once, so `end` is set before anybody can call `close`
        // or `click`.
        let end: (how: 'clicked' | 'closed') => void;
        const ended = new Promise<'clicked' | 'closed'>((done) => (end = done));
        const close = () => end('closed');
        recording.notices.push({ ...notice, click: () => end('clicked'), close });
        return { shown: Promise.resolve('shown'), ended, close };
      },
      async tray(tray) {
        recording.tray = tray;
        return {
          // The recorded tray is spread over the first one, so earlier updates survive a later
          // partial one.
          update: async (change) => void (recording.tray = { ...tray, ...recording.tray, ...change }),
          setVisible: () => {},
          remove: () => void (recording.tray = undefined),
        };
      },
      openOutside: note('address'),
      openPath: note('path'),
      reveal: note('reveal'),
      async trash(path) {
        const folder = join(options.dataFolder, 'trash');
        await mkdir(folder, { recursive: true });
        // The count of what has left so far leads the name: two files `a.txt` trashed one after
        // the other at the start become `0 a.txt` and `1 a.txt`. The move comes before the note,
        // so a failed one is not recorded.
        await rename(path, join(folder, `${recording.outside.length} ${basename(path)}`));
        await note('trash')(path);
      },
      keepAwake: () => () => {},
      idleMs: async () => 0,
      onWake(hear) {
        wakeHearers.add(hear);
        return () => void wakeHearers.delete(hear);
      },
      displays: async () => [{ bounds: screen, workArea: screen, primary: true }],
      async setTheme(choice) {
        const before = dark();
        theme = choice;
        // Hearers are told of a change in darkness, not in choice: from 'system' to 'light' is
        // silent, from 'light' to 'dark' tells them true.
        if (dark() !== before) darkHearers.forEach((hear) => hear(dark()));
      },
      dark,
      onDark(hear) {
        darkHearers.add(hear);
        return () => void darkHearers.delete(hear);
      },
      iconProgress: () => {},
      iconCount: (count) => void (recording.iconCount = count),
      clipboard: {
        writeText: async (text) => void recording.clipboard.set('text/plain', new TextEncoder().encode(text)),
        read: async (format) => recording.clipboard.get(format),
      },
    },
  });
  // Extends the same object that `pick` refers to instead of making a copy.
  return Object.assign(shell, { recording });
}

/**
 * Declared below its use, which works because `displays` reads it when called, after the module
 * has loaded.
 */
const screen = { left: 0, top: 0, width: 1440, height: 900 };
