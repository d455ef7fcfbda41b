/*
 * Opens Terminal on a Mac, or on Linux the first known terminal that is found, in the home folder.
 * An error on the way becomes false, and so does any other system.
 */
import { findProgram } from '@vantora/system/process/findProgram.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { startOutliving } from '@vantora/system/process/startChild.ts';
import { homedir } from 'node:os';

const linuxTerminals = [
  'x-terminal-emulator',
  'gnome-terminal',
  'konsole',
  'xfce4-terminal',
  'kitty',
  'alacritty',
  'wezterm',
  'foot',
  'xterm',
];

/** Answers whether a terminal opened, for commands that the person runs by hand. */
export async function openTerminal(): Promise<boolean> {
  try {
    if (process.platform === 'darwin') {
      await runFile('/usr/bin/open', ['-a', 'Terminal']);
      return true;
    }
    const terminal = process.platform === 'linux' && linuxTerminals.map((name) => findProgram(name)).find(Boolean);
    // Without a display a terminal program may well be installed but has nowhere to show its
    // window.
    if (!terminal || !(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)) return false;
    await startOutliving(terminal, [], { cwd: homedir() });
    return true;
  } catch {
    return false;
  }
}
