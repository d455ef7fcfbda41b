/*
 * Tests which processes count as servers that a run left behind. The Linux test starts real
 * processes and reads the real process table; the Windows cases hand made-up rows to
 * `findLeftovers`, so they need no Windows.
 */
import { endTree } from '@vantora/system/process/endTree.ts';
import { listProcesses, ownUser } from '@vantora/system/process/processTable.ts';
import { execFileSync } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';

import { endLeftovers, findLeftovers } from './leftovers.ts';

test.skipIf(process.platform !== 'linux')(
  'a forgotten server goes; those of other folders and other programs stay',
  async () => {
    const [project, other] = await Promise.all([1, 2].map(() => mkdtemp(join(tmpdir(), 'vna-left-'))));
    // Its start is waited for until it lets go of the output: a program that is still being loaded has no arguments.
    const script = 'exec >/dev/null 2>&1; sleep 600\n';
    // The second differs from the first only by its folder, the third only by its name: `player`
    // matches none of the words for servers.
    const files = [join(project!, 'http-server'), join(other!, 'http-server'), join(project!, 'player')];
    await Promise.all(files.map((file) => writeFile(file, script)));
    const startedAt = Date.now();
    /** Out of the group and away from its parent, as an agent's shell leaves it. */
    const leave = (cwd: string, command: string) =>
      Number(execFileSync('setsid', ['sh', '-c', `${command} & echo $!`], { cwd }).toString());
    const [server, elsewhere, player] = [
      leave(project!, 'sh ./http-server'),
      leave(other!, 'sh ./http-server'),
      leave(project!, 'sh ./player'),
    ];
    try {
      expect(await endLeftovers(project!, startedAt)).toEqual(['server']);
      const alive = new Set((await listProcesses()).map(({ pid }) => pid));
      expect([server, elsewhere, player].map((pid) => alive.has(pid))).toEqual([false, true, true]);
    } finally {
      // The server has already been ended, so only the two that had to survive are left to end
      // before their folders go.
      await Promise.all([elsewhere, player].map((pid) => endTree(pid, { graceMs: 0 })));
      await Promise.all([project!, other!].map((folder) => rm(folder, { recursive: true })));
    }
  },
);

/**
 * The folder's own name is a word for servers, so the player's case holds only because the path is
 * taken out before the words are sought.
 */
const film = String.raw`C:\Films\Serve`;
const vite = String.raw`node "c:\films\serve\node_modules\vite\bin\vite.js"`;

test.each([
  { why: 'a server of the project goes', line: vite, ends: true },
  { why: 'a preview goes', line: `node C:/tools/vantora.mjs preview "${film}"`, ends: true },
  { why: 'one below the shell of its command goes', line: vite, above: { line: 'cmd /c npx vite' }, ends: true },
  { why: 'one whose parent’s id is reused goes', line: vite, above: { line: 'word', startedAt: 20_000 }, ends: true },
  { why: 'one in the person’s terminal stays', line: vite, above: { line: 'cmd' }, ends: false },
  { why: 'one from before the run stays', line: vite, startedAt: 7000, ends: false },
  { why: 'one of a project of a longer name stays', line: `python -m http.server -d ${film}2`, ends: false },
  { why: 'a player stays, whatever the project is called', line: String.raw`player ${film}\film.mp4`, ends: false },
])('on Windows $why', async ({ above, ends, line, startedAt = 12_000 }) => {
  const [top, own] = [process.pid + 4, process.pid + 8];
  // The run begins at 10,000 with 2,000 of slack, so a start at 7,000 is too early. A parent from
  // 20,000 is younger than its child from 12,000, so it only reuses the id.
  const usual = { parent: 0, group: 0, user: ownUser, startedAt: 11_000, program: 'a.exe' };
  const rows = [
    { ...usual, pid: own, parent: top, startedAt, line },
    ...(above ? [{ ...usual, pid: top, ...above }] : []),
  ];
  // Below `cmd /c` the shell is the orphan, and the search goes down from it to the server. A
  // plain `cmd` was given no command, so what runs below it stays.
  const found = await findLeftovers(rows, { folders: [film], startedAt: 10_000, platform: 'win32' });
  expect(found.map(({ row }) => row.pid)).toEqual(ends ? [own] : []);
});
