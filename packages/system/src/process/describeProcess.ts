import { readFile, readlink } from 'node:fs/promises';

import type { ProcessRow } from './processTable.ts';
import { runFile } from './runFile.ts';

export interface ProcessDescription {
  program: string;
  /** The command after the program, as one text. */
  script: string;
  /** Windows tells nobody. */
  cwd?: string;
  /** macOS does not tell where one argument ends. */
  args?: string[];
}

/** What a process runs, and where. Nothing for one that has ended, or is not the person's to look into. */
export async function describeProcess(
  { pid, program, line }: Pick<ProcessRow, 'pid' | 'program' | 'line'>,
  { platform = process.platform as string, run = runFile } = {},
): Promise<ProcessDescription | undefined> {
  if (platform === 'win32') {
    const args = (line?.match(/(?:"[^"]*"|[^\s"])+/g) ?? []).slice(1).map((word) => word.replaceAll('"', ''));
    return program ? { program, args, script: args.join(' ') } : undefined;
  }
  return (platform === 'linux' ? onLinux(pid) : onMac(String(pid), run)).catch(() => undefined);
}

async function onLinux(pid: number): Promise<ProcessDescription> {
  const [program, cwd, line] = await Promise.all([
    readlink(`/proc/${pid}/exe`),
    readlink(`/proc/${pid}/cwd`),
    readFile(`/proc/${pid}/cmdline`, 'utf8'),
  ]);
  const args = line.replace(/\0$/, '').split('\0').slice(1);
  return { program, cwd, args, script: args.join(' ') };
}

async function onMac(pid: string, run: typeof runFile): Promise<ProcessDescription> {
  const ask = async (tool: string, args: string[]) => (await run(tool, args, { timeoutMs: 5000 })).stdout.trim();
  const [program, line, files] = await Promise.all([
    ask('/bin/ps', ['-o', 'comm=', '-p', pid]),
    ask('/bin/ps', ['-o', 'args=', '-p', pid]),
    ask('/usr/sbin/lsof', ['-a', '-d', 'cwd', '-p', pid, '-Fn']),
  ]);
  const cwd = /^n(.+)$/m.exec(files)?.[1];
  return { program, script: line.startsWith(program) ? line.slice(program.length).trim() : '', ...(cwd && { cwd }) };
}
