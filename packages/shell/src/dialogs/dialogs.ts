/*
 * Chooses what can show dialogs on this platform and wraps it for the app. On macOS and Windows a
 * script gets the request as JSON and prints JSON back; elsewhere zenity is used if a display and
 * the program are present. `createDialogs` accepts a missing program too, and refuses only when a
 * dialog is asked for.
 */
import { basename, dirname, isAbsolute } from 'node:path';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';
import { runFile } from '@vantora/system/process/runFile.ts';

import type { Dialogs } from '../types.ts';
import { macScript, windowsScript } from './dialogScripts.data.ts';
import type { DialogProgram } from './dialogProgram.ts';
import { createZenity } from './zenity.ts';

/** Undefined where nothing can show a dialog. */
export function findDialogProgram(appName: string): DialogProgram | undefined {
  switch (process.platform) {
    case 'darwin':
      return scripted(appName, (asked, signal) =>
        runFile('osascript', ['-l', 'JavaScript', '-e', macScript, asked], { signal }),
      );
    case 'win32':
      // The request travels in the environment, since PowerShell would read words after the script
      // as more code. `-STA` is there because the file dialogs of Windows Forms need a
      // single-threaded apartment.
      return scripted(appName, (asked, signal) =>
        runFile('powershell.exe', ['-NoProfile', '-NonInteractive', '-STA', '-Command', windowsScript], {
          env: { ...process.env, VANTORA_DIALOG: asked },
          signal,
        }),
      );
    default:
      return (process.env.DISPLAY || process.env.WAYLAND_DISPLAY) && findProgram('zenity')
        ? createZenity(appName)
        : undefined;
  }
}

function scripted(
  appName: string,
  run: (asked: string, signal?: AbortSignal) => Promise<{ stdout: string }>,
): DialogProgram {
  // `appName` comes last, so no option can replace it. The type of the answer is taken on trust
  // from the caller; nothing checks the parsed JSON.
  const ask = async <Answer>(asked: object, signal?: AbortSignal) =>
    JSON.parse((await run(JSON.stringify({ ...asked, appName }), signal)).stdout) as Answer;
  return {
    // `window` and `signal` are taken out so that they stay out of the JSON. Without a `cancel`
    // the last button cancels: with Save, Discard and Cancel that is index 2.
    message: ({ window: _, message, detail, buttons = ['OK'], cancel = buttons.length - 1, signal, ...rest }) =>
      ask({ ...rest, ask: 'message', text: detail ? `${message}\n\n${detail}` : message, buttons, cancel }, signal),
    open: (options) => ask({ ...options, ask: 'open' }),
    async save({ at, ...rest }) {
      // '/home/me/a.pdf' gives the folder '/home/me' and the name 'a.pdf'. A bare 'a.pdf' gives no
      // folder, which leaves the starting place to the system. An empty answer makes the result
      // undefined.
      const folder = isAbsolute(at) ? dirname(at) : undefined;
      return (await ask<string[]>({ ...rest, ask: 'save', name: basename(at), folder }))[0];
    },
  };
}

export function createDialogs(program: DialogProgram | undefined): Dialogs {
  // Called inside async methods, so a missing program reaches the caller as a rejected promise and
  // not as a direct throw.
  const need = () => {
    if (!program)
      throw new Refusal('This computer can show no dialog. Install zenity, or use a computer with a display.');
    return program;
  };
  return {
    message: async (options) => ({ button: await need().message(options) }),
    open: async (options = {}) => need().open(options),
    save: async (options) => need().save(options),
  };
}
