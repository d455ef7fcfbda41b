/*
 * Follows one terminal session from its listing file to the hand-over, in a temporary agent folder
 * and with ids of processes that really live. The first `enter` meets only sessions that do not
 * count and stays idle; the second finds one that does and reads its transcript. `terminalTurns`
 * then gets the same words, which relies on the note that the second `enter` left for the project.
 */
import { mkdirSync, mkdtempSync, readdirSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { terminalTurns } from './handOver.ts';
import { createOutsideSessions } from './outsideSessions.ts';

test('a session from a terminal is followed in its own project; the app’s own sessions are not', async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'sessions-')));
  const sessions = createOutsideSessions({ agentFolder: () => folder, log() {}, everyMs: 600_000 });
  onTestFinished(() => {
    sessions.stop();
    rmSync(folder, { recursive: true });
  });
  const said = join(folder, 'projects', folder.replaceAll(/[^a-z\d]/gi, '-'));
  for (const one of [said, join(folder, 'sessions')]) mkdirSync(one, { recursive: true });
  const start = (sessionId: string, pid: number, cwd: string) =>
    writeFileSync(join(folder, `sessions/${sessionId}.json`), JSON.stringify({ sessionId, pid, cwd }));

  start('own', process.pid, folder);
  // The parent process lives and is no child of this one, so only `cwd` keeps this session out;
  // `own` has the right folder and falls to the process check.
  start('elsewhere', process.ppid, said);
  // A thread can be asked whether it lives and is in no list of processes, like an agent that is just ending.
  if (process.platform === 'linux') start('ending', Number(readdirSync('/proc/self/task').at(-1)), folder);
  expect(await sessions.enter(folder, () => {})).toEqual({ state: 'idle' });

  start('terminal', process.ppid, folder);
  const line = JSON.stringify({
    type: 'assistant',
    timestamp: new Date(),
    message: { content: [{ type: 'text', text: 'The title is red now.' }] },
  });
  // The tracker reads a limited tail that may begin inside a line, so a piece that is no JSON must
  // be dropped without losing the record after it.
  writeFileSync(join(said, 'terminal.jsonl'), `cut off"}\n${line}\n`);
  expect(await sessions.enter(folder, () => {})).toMatchObject({
    state: 'active',
    session: { id: 'terminal', messages: [{ text: 'The title is red now.' }] },
  });

  const sessionFolders = { claude: join(folder, 'projects'), codex: '', grok: '', home: '' };
  const { turns } = await terminalTurns(folder, 0, async () => sessionFolders);
  expect(turns, 'the next request is told of it').toMatchObject([{ engine: 'claude', text: 'The title is red now.' }]);
});
