import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { existsSync } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** Where Claude Code's own installer puts it. */
export const nativeClaude = (home: string, platform: string = process.platform) =>
  join(home, '.local', 'bin', platform === 'win32' ? 'claude.exe' : 'claude');

async function stampOf(program: string): Promise<string> {
  const file = await realpath(program);
  return `${file} ${(await stat(file)).mtimeMs}`;
}

/** Which copy of Claude Code is used where there are several, and which one never is. */
export function createClaudeProgram(file: string, home: string) {
  const read = () => readKept(file, {});
  const save = (change: object) =>
    withFileLock(file, async () => writeKept(file, { ...(await read()), version: 1, ...change }));
  return {
    /** Nothing: the one on the Path. */
    chosen: async () =>
      (await read()).copy === 'native' && existsSync(nativeClaude(home)) ? nativeClaude(home) : undefined,
    useNative: () => save({ copy: 'native' }),
    /** Until another file lies there. */
    refuse: async (program: string) => save({ refused: await stampOf(program) }),
    isRefused: async (program: string) => (await read()).refused === (await stampOf(program).catch(() => '')),
  };
}
