import type { AppWindow, PageInput, Shell, WindowGuard } from '@vantora/shell/types.ts';
import { join } from 'node:path';
import type { Quit } from '../quit/quit.ts';
import { saveLastEdits } from './lastEdits.ts';
import { minimumSize, placeWindow, readBounds, rememberBounds } from './windowBounds.ts';
import { createShownProject } from './shownProject.ts';
import { createWindowZoom } from './windowZoom.ts';

export interface MainWindowParts {
  shell: Shell;
  dataFolder: string;
  guard: () => WindowGuard;
  quit: Pick<Quit, 'begun' | 'mayQuit' | 'now' | 'stay' | 'step'>;
  /** Asks the page to go to one of its addresses. */
  navigate: (window: AppWindow, path: string) => void;
  log: (line: string) => void;
}

/** The window with the app's page: made once, reused, and the app's end when it closes. */
export function createMainWindow({ shell, dataFolder, guard, quit, navigate, log }: MainWindowParts) {
  const boundsFile = join(dataFolder, 'window.json');
  /** On macOS an app stays when its last window closes. */
  const endsWithWindow = process.platform !== 'darwin';
  const zoom = createWindowZoom(() => shell.desktop.displays());
  let settleOpened: (loaded?: Promise<void>) => void = () => undefined;
  const opened = new Promise<void>((settle) => (settleOpened = settle));
  let current: AppWindow | undefined;
  let making: Promise<AppWindow> | undefined;
  const shown = createShownProject(join(dataFolder, 'shown-project.json'), () => current);
  quit.step('shell', 'shown project', shown.written);
  const focusHearers: (() => void)[] = [];
  const blurHearers: (() => void)[] = [];
  const inputHearers: ((input: PageInput) => void)[] = [];
  const leaveHearers: (() => void)[] = [];

  function guardAndTell(): WindowGuard {
    const own = guard();
    const input = (what: PageInput) => {
      own.input?.(what);
      for (const hear of inputHearers) hear(what);
    };
    return { ...own, input };
  }

  async function make(asked: string | undefined): Promise<AppWindow> {
    const [saved, displays, project] = await Promise.all([
      readBounds(boundsFile),
      shell.desktop.displays().catch(() => []),
      shown.get(),
    ]);
    const path = asked ?? (project ? `/?project=${project}` : '/');
    const bounds = placeWindow(saved, displays);
    const window = await shell.windows.open({
      path,
      minimum: minimumSize,
      guard: guardAndTell(),
      ...(bounds && { bounds }),
    });
    current = window;
    quit.step('shell', 'window bounds', rememberBounds(window, boundsFile, log));
    window.askBeforeClose(async () => {
      if (!endsWithWindow) await saveLastEdits(window);
      const may = !endsWithWindow || (await quit.mayQuit());
      // From here on a later start waits for the end, instead of bringing up a window that closes.
      if (may && endsWithWindow) void quit.now();
      return may;
    });
    window.on('closed', () => {
      current = undefined;
      // Without the browser nobody has closed it: it comes back.
      if (endsWithWindow && shell.can('windows')) void quit.now();
    });
    window.on('focus', () => focusHearers.forEach((hear) => hear()));
    window.on('blur', () => blurHearers.forEach((hear) => hear()));
    window.on('crashed', () => {
      log('[window] its page crashed and is loaded anew');
      void window.reload().catch((failure: Error) => log(`[window] could not load anew: ${failure.message}`));
    });
    for (const name of ['loaded', 'crashed', 'closed'] as const)
      window.on(name, () => leaveHearers.forEach((hear) => hear()));
    window.on('hung', () => log('[window] its page does not answer'));
    return window;
  }

  return {
    get current() {
      return current;
    },
    /** The first page is loaded, or there are no windows: the time for work that a start must not wait for. */
    opened,
    tellOpened: () => settleOpened(current?.loaded()),
    /** Keys and presses of the person, which no script can make. */
    onInput: (hear: (input: PageInput) => void) => void inputHearers.push(hear),
    /**
     * Settles when all that the person has pressed so far is told. A call that a press causes comes by another way, and
     * may be here first.
     */
    async heard(): Promise<void> {
      await current?.run('0').catch(() => {}); // it has gone
    },
    /** It shows another document, or none. */
    onPageGone: (hear: () => void) => void leaveHearers.push(hear),
    /** The project on the page. */
    shown,
    /** The person has turned to it. */
    onFocus: (hear: () => void) => void focusHearers.push(hear),
    /** And away from it. */
    onBlur: (hear: () => void) => void blurHearers.push(hear),
    zoom: (step: 'in' | 'out' | 'reset') => zoom(current, step),
    /** Brings it to the front, or makes it where it was last; shows `path` when given. Nothing once the app is quitting. */
    async show(path?: string): Promise<AppWindow | undefined> {
      if (quit.begun) return undefined;
      await quit.stay();
      await making;
      if (current && !current.closed) {
        await current.show({ focus: true });
        if (path) {
          await current.loaded();
          navigate(current, path);
        }
        return current;
      }
      return (making ??= make(path).finally(() => (making = undefined)));
    },
  };
}

export type MainWindow = ReturnType<typeof createMainWindow>;
