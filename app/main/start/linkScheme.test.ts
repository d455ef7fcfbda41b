/*
 * Checks that a path survives the quoting of a desktop entry, by letting a real shell read it
 * back, and that programs under a temp folder are told from others.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { desktopEntry } from './linkScheme.ts';
import { runsFromTemp } from './archiveLaunch.ts';

test('a desktop starts the program that its entry names, whatever signs lie in the path', () => {
  const path = String.raw`/home/me/My "best" $HOME 100% \apps` + '/`id`.AppImage';
  const exec = /^Exec=(.*) %U$/m.exec(desktopEntry(path))![1]!;
  // As desktops read it: the text's escapes, then the field codes, then the argument, whose quoting is that of a shell.
  const line = exec.replaceAll('\\\\', '\\').replaceAll('%%', '%');
  expect(execFileSync('sh', ['-c', `printf %s ${line}`], { encoding: 'utf8' })).toBe(path);
  // A line break would end the `Exec` line early, so such a path throws.
  expect(() => desktopEntry('/home/me/a\nExec=evil')).toThrow();
});

test.each([
  [String.raw`C:\Users\Me\AppData\Local\TEMP\Rar$1\Vantora.exe`, true],
  [String.raw`C:\Users\Me\AppData\Local\Temporary\Vantora.exe`, false],
  [String.raw`D:\Vantora\Vantora.exe`, false],
])('%s was opened from an archive: %s', (program, expected) => {
  // An unset folder is skipped, case is ignored, and `Temporary` does not count as inside `Temp`.
  const folders = [undefined, String.raw`C:\Users\me\AppData\Local\Temp`];
  expect(runsFromTemp(program, { platform: 'win32', folders, real: (path) => path })).toBe(expected);
});
