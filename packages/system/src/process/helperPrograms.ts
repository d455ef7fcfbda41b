import { join } from 'node:path';

import { noteError } from '../reports/noteError.ts';
import { setJobHolder } from './jobHolder.ts';
import { RunFailure, runFile } from './runFile.ts';
import { system32Tool } from './windowsTools.ts';

/** Where a release for Windows keeps its two small native programs. `resources`: the app's folder of that name. */
export function helperProgram(resources: string, name: 'folder-read' | 'job-run'): string {
  return join(resources, '../vendor', name, `win32-${process.arch}`, `vna-${name}.exe`);
}

/** Why one of them gave no answer, for reports. `refusedCode`: what it ends with when the system says no. */
export function helperFailure(failure: unknown, refusedCode: number) {
  if (!(failure instanceof RunFailure) || failure.reason === 'output') return 'failed';
  if (failure.reason === 'exit') return failure.code === refusedCode ? 'refused' : 'failed';
  return failure.reason;
}

/** Children are started through the holder only once it has been seen to work on this computer. */
export async function checkJobHolder(holder: string, { platform = process.platform as string, run = runFile } = {}) {
  if (platform !== 'win32') return;
  setJobHolder(undefined);
  try {
    await run(holder, [system32Tool('cmd.exe'), '/d', '/c', 'exit', '0'], { timeoutMs: 10_000 });
    setJobHolder(holder);
  } catch (failure) {
    noteError(failure, 'jobHolder', { kind: helperFailure(failure, 125) });
  }
}
