/*
 * Works out whether the app should look dark, from the person's choice and the last known state of
 * the system. `look` reads that state once, and `follow` keeps it current on Linux through a
 * signal of the desktop portal. These two and `set` make their changes inside `change`, which
 * tells the hearers when the outcome differs.
 */
import { runFile } from '@vantora/system/process/runFile.ts';

import type { Off, Theme } from '../types.ts';
import type { MessageBus } from './messageBus.ts';

const settings = {
  destination: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.Settings',
};
const darkValue = 1;

/** The person's choice for the app, and where that is the system's, the system's. */
export function createTheme(bus: () => Promise<MessageBus | undefined>) {
  const hearers = new Set<(dark: boolean) => void>();
  let chosen: Theme = 'system';
  let systemDark = false;
  const dark = () => (chosen === 'system' ? systemDark : chosen === 'dark');

  // Compares the outcome and not the inputs. With a dark system, going from 'system' to 'dark'
  // tells nobody, while going to 'light' calls the hearers with false. They are copied first, so
  // one that removes itself does not disturb the round.
  function change(make: () => void) {
    const before = dark();
    make();
    if (dark() !== before) for (const hear of [...hearers]) hear(dark());
  }

  async function readSystem(): Promise<boolean> {
    switch (process.platform) {
      case 'darwin':
        // The setting is missing while the system is light.
        return runFile('defaults', ['read', '-g', 'AppleInterfaceStyle'], { timeoutMs: 2000 }).then(
          ({ stdout }) => stdout.includes('Dark'),
          () => false,
        );
      case 'win32': {
        const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize';
        // The registry value says whether apps are light, so a printed 0x0 means dark. A missing
        // value or a failed query counts as light.
        return runFile('reg', ['query', key, '/v', 'AppsUseLightTheme'], { timeoutMs: 2000 }).then(
          ({ stdout }) => stdout.includes('0x0'),
          () => false,
        );
      }
      default: {
        const found = await bus();
        const answer = await found
          ?.call(settings, 'Read', 'ss', ['org.freedesktop.appearance', 'color-scheme'])
          .catch(() => undefined);
        // Without a bus or an answer this compares undefined with 1 and gives false, so light is
        // the fallback here too.
        return innermost(answer) === darkValue;
      }
    }
  }

  return {
    dark,
    async look() {
      const now = await readSystem().catch(() => false);
      change(() => (systemDark = now));
    },
    async follow() {
      // Does not read the present value, so `look` is needed for the state before the first
      // signal. On other platforms this does nothing.
      const found = process.platform === 'linux' ? await bus() : undefined;
      await found
        ?.hear(settings, 'SettingChanged', ([group, name, value]) => {
          if (group === 'org.freedesktop.appearance' && name === 'color-scheme')
            change(() => (systemDark = innermost(value) === darkValue));
        })
        .catch(() => {}); // a desktop without this service
    },
    set: (theme: Theme) => change(() => (chosen = theme)),
    // The hearer is not called with the present value; read `dark` for that. Adding the same
    // function twice keeps one entry, and either answer removes it.
    onDark(hear: (dark: boolean) => void): Off {
      hearers.add(hear);
      return () => void hearers.delete(hear);
    },
  };
}

/** The value is wrapped in a variant, on some desktops twice. */
function innermost(value: unknown): unknown {
  // Takes the last element until no array is left: ['v', ['u', 1]] gives ['u', 1] and then 1.
  return Array.isArray(value) ? innermost(value.at(-1)) : value;
}
