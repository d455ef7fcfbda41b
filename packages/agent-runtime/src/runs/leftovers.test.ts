/*
 * Runs real background processes to check that endLeftovers ends only a forgotten server of the
 * given project. Three processes are started, each cut off from its parent, and afterwards a fresh
 * process listing shows which are still alive.
 */
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { execFileSync } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';

import { endLeftovers } from './leftovers.ts';

test.skipIf(process.platform !== 'linux')(
  'a forgotten server goes; those of other folders and other programs stay',
  async () => {
    const [project, other] = await Promise.all([1, 2].map(() => mkdtemp(join(tmpdir(), 'vna-left-'))));
    // The name of the file makes the command line look like a server; the script itself only
    // sleeps.
    await Promise.all([project!, other!].map((folder) => writeFile(join(folder, 'http-server'), 'sleep 30\n')));
    // Taken before the processes start, because endLeftovers passes over those that are older than
    // the run.
    const startedAt = Date.now();
    /** Out of the group and away from its parent, as an agent's shell leaves it. */
    const leave = (cwd: string, command: string) =>
      Number(execFileSync('setsid', ['sh', '-c', `${command} >/dev/null 2>&1 & echo $!`], { cwd }).toString());
    // The second matches by name but works in another folder, and the third works in the project
    // but is no server.
    const [server, elsewhere, player] = [
      leave(project!, 'sh ./http-server'),
      leave(other!, 'sh ./http-server'),
      leave(project!, 'sleep 30'),
    ];
    try {
      expect(await endLeftovers(project!, startedAt)).toEqual(['server']);
      const alive = new Set((await listProcesses()).map(({ pid }) => pid));
      expect([server, elsewhere, player].map((pid) => alive.has(pid))).toEqual([false, true, true]);
    } finally {
      // The server is left out, as killing a process that is gone would throw.
      for (const pid of [elsewhere, player]) process.kill(pid);
      await Promise.all([project!, other!].map((folder) => rm(folder, { recursive: true })));
    }
  },
);
