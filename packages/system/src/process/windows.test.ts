/*
 * Checks three pieces of process handling for Windows with made-up command results, environments
 * and process rows, so that the system itself is not asked. The job holder cases go through state
 * that outlives a test, which is why each one resets it. The other tests only compare a returned
 * value.
 */
import { expect, onTestFinished, test } from 'vitest';

import { ownedBy } from './endTree.ts';
import { checkJobHolder } from './helperPrograms.ts';
import { setJobHolder, throughJobHolder } from './jobHolder.ts';
import type { ProcessRow } from './processTable.ts';
import { readRegistryPath } from './registryPath.ts';
import { RunFailure } from './runFile.ts';

test.each([
  { why: 'one that works', failure: undefined, program: 'holder' },
  { why: 'one that is missing', failure: 'missing', program: 'sh' },
] as const)('children go through the job holder only once it has been tried: $why', async ({ failure, program }) => {
  const run = async () => {
    if (failure) throw new RunFailure('no', { reason: failure, code: null, signal: null, stdout: '', stderr: '' });
    return { stdout: '', stderr: '' };
  };
  // The holder is kept outside the test: without this, the next case would start with the one set
  // here.
  onTestFinished(() => setJobHolder(undefined));
  await checkJobHolder('holder', { platform: 'win32', run });
  expect(throughJobHolder('sh', ['-c'], process.env).program).toBe(program);
  // A program that cannot be found keeps its own name, even while a holder is in use.
  expect(throughJobHolder('no-such-program', [], process.env).program).toBe('no-such-program');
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
    // An absent user value comes as a run that fails with exit code 1; the machine's part then
    // stands alone, its semicolon included.
    if (stdout) return { stdout, stderr: '' };
    throw new RunFailure('reg ended', { reason: 'exit', code: 1, signal: null, stdout: '', stderr: '' });
  };
  expect(await readRegistryPath(1000, run, { SystemRoot: 'C:\\Windows' })).toBe(path);
});

test('only the person’s own processes are ended', () => {
  const rows = [4, 44, 7].map((pid) => ({ pid }) as ProcessRow);
  // Case does not matter for the name. 4 belongs to SYSTEM and 7 has no owner, so 44 alone stays.
  expect(ownedBy('Ada L', rows, '4 SYSTEM\r\n44 ada l\r\n7 \r\n')).toEqual([{ pid: 44 }]);
});
