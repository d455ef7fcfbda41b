/*
 * Finds a browser program on this computer and tells whether it is the windowless kind. The
 * person's choice comes first, then a search that differs by system: application folders on macOS,
 * the registry and then the usual folders on Windows, known command names elsewhere. For hidden
 * pages that result is just a starting point, since a windowless browser found near it or
 * elsewhere wins over it.
 */
import { existsSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join, win32 } from 'node:path';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';
import { runFile } from '@vantora/system/process/runFile.ts';

export interface FoundBrowser {
  program: string;
  /** The small browser that can show no windows: three times faster to start, half the memory. */
  windowless: boolean;
}

interface Search {
  /** The person's own choice; when it is gone, the search goes on. */
  chosen?: string;
  /** For pages that nobody sees: takes the windowless browser where there is one. */
  hidden?: boolean;
}

const windowlessNames = ['chromium-headless-shell', 'chrome-headless-shell', 'headless_shell'];
const linuxNames = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge-stable'];
const macNames = ['Google Chrome', 'Microsoft Edge', 'Chromium'];
const windowsPlaces = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
  'Chromium\\Application\\chrome.exe',
];

export async function findBrowser({ chosen, hidden = false }: Search = {}): Promise<FoundBrowser> {
  const program = (chosen && findProgram(chosen)) || (await findInstalled());
  // Asked even when no ordinary browser turned up, so a computer that has just the windowless one
  // can still serve hidden pages. It wins over a chosen browser too.
  const windowless = hidden && findWindowless(program);
  if (windowless) return { program: windowless, windowless: true };
  if (program) return { program: behindLauncher(program), windowless: false };
  throw new Refusal('No browser was found. Install Chromium, Chrome or Edge and try again.');
}

async function findInstalled(): Promise<string | undefined> {
  switch (process.platform) {
    case 'darwin': {
      const folders = ['/Applications', join(homedir(), 'Applications')];
      // The folder counts before the name: Chromium in /Applications wins over Google Chrome in
      // the home folder.
      return folders
        .flatMap((folder) => macNames.map((name) => `${folder}/${name}.app/Contents/MacOS/${name}`))
        .find(existsSync);
    }
    case 'win32':
      // Here the name counts before the folder: Chrome under LocalAppData wins over Edge under
      // ProgramFiles.
      return (
        (await registeredOnWindows()) ??
        windowsPlaces.flatMap((place) => windowsFolders().map((folder) => win32.join(folder, place))).find(existsSync)
      );
    default:
      return linuxNames.map((name) => findProgram(name)).find(Boolean);
  }
}

function windowsFolders() {
  const { ProgramFiles, 'ProgramFiles(x86)': programFiles86, LocalAppData } = process.env;
  return [ProgramFiles, programFiles86, LocalAppData].filter((folder) => folder !== undefined);
}

async function registeredOnWindows() {
  for (const name of ['chrome.exe', 'msedge.exe']) {
    for (const hive of ['HKCU', 'HKLM']) {
      const key = `${hive}\\Software\\Microsoft\\Windows\\CurrentVersion\\App Paths\\${name}`;
      // A query that fails or takes too long becomes empty output, which matches nothing, so the
      // loop goes on to the next key.
      const { stdout } = await runFile('reg', ['query', key, '/ve'], { timeoutMs: 5000 }).catch(() => ({ stdout: '' }));
      // From `REG_SZ "C:\My Apps\chrome.exe"` this takes `C:\My Apps\chrome.exe`: the match ends
      // at a quote or the line's end, so spaces survive.
      const program = /REG_SZ\s+"?([^"\r\n]+)/.exec(stdout)?.[1]?.trim();
      if (program && existsSync(program)) return program;
    }
  }
  return undefined;
}

function findWindowless(browser: string | undefined) {
  // Links are followed first: a command may be a link, and its siblings then lie in the target's
  // folder.
  const beside = browser ? [dirname(realpathSync(browser))] : [];
  const besides = ['/usr/lib/chromium', ...beside].flatMap((folder) =>
    windowlessNames.map((name) => join(folder, name)),
  );
  return (
    besides.map((file) => findProgram(file)).find(Boolean) ??
    windowlessNames.map((name) => findProgram(name)).find(Boolean)
  );
}

/** A distribution's launcher script costs time and adds flags and extensions of its own. */
function behindLauncher(program: string) {
  const real = findProgram('/usr/lib/chromium/chromium');
  return real && program === '/usr/bin/chromium' ? real : program;
}
