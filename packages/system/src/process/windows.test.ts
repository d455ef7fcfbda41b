import { expect, test } from 'vitest';

import { ownedBy } from './endTree.ts';
import type { ProcessRow } from './processTable.ts';
import { readRegistryPath } from './registryPath.ts';
import { RunFailure, runFile } from './runFile.ts';

test('a run that another thread starts answers, fails and is called off like any other', async () => {
  const node = (script: string, options = {}) =>
    runFile(process.execPath, ['-e', script], { brokered: true, ...options });
  expect(await node('process.stdin.pipe(process.stdout)', { input: 'ü' })).toEqual({ stdout: 'ü', stderr: '' });
  const failure: unknown = await node('console.error("no"); process.exit(3)').catch((thrown: unknown) => thrown);
  expect([failure instanceof RunFailure, failure]).toMatchObject([true, { reason: 'exit', code: 3, stderr: 'no\n' }]);
  await expect(node('setTimeout(() => {}, 60_000)', { signal: AbortSignal.timeout(50) })).rejects.toThrow('timeout');
});

test.each([
  {
    why: 'both values, with what is known filled in',
    user: '    Path    REG_SZ    %NOPE%\\bin;C:\\Jürgen \r\n',
    path: 'C:\\Windows\\system32;%NOPE%\\bin;C:\\Jürgen',
  },
  { why: 'a person without a Path of their own', user: undefined, path: 'C:\\Windows\\system32;' },
])('the registry’s Path: $why', async ({ user, path }) => {
  const machine = '\r\nHKEY_LOCAL_MACHINE\\SYSTEM\r\n    Path    REG_EXPAND_SZ    %SYSTEMROOT%\\system32\r\n\r\n';
  const run = async (_program: string, args: readonly string[]) => {
    const stdout = args.at(-1)!.includes('HKLM') ? machine : user;
    if (stdout) return { stdout, stderr: '' };
    throw new RunFailure('reg ended', { reason: 'exit', code: 1, signal: null, stdout: '', stderr: '' });
  };
  expect(await readRegistryPath(1000, run, { SystemRoot: 'C:\\Windows' })).toBe(path);
});

test('only the person’s own processes are ended', () => {
  const rows = [4, 44, 7].map((pid) => ({ pid }) as ProcessRow);
  expect(ownedBy('Ada L', rows, '4 SYSTEM\r\n44 ada l\r\n7 \r\n')).toEqual([{ pid: 44 }]);
});
