/*
 * Checks what a program outside the app meets when it comes in: the order of the checks at the
 * address, how long its work counts as running, and which files it may write, read or list. The
 * file tests go through `callTool`, so a refusal arrives as an answer with `isError` and not as a
 * thrown error. `openJobs` gives them a project folder on disk and a job table.
 */
import { openJobs } from '@vantora/runs/jobs.testkit.ts';
import { callTool } from '@vantora/tools/callTool.ts';
import type { WriteAnswer } from '@vantora/studio-contracts/history/write.ts';
import { createProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { Hono } from 'hono';
import { symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createToolUses } from '@vantora/tools/toolUses.ts';
import { createOutsideRuns } from '@vantora/tools/outside/outsideRuns.ts';
import type { ServerEnv } from '../../server/slots.ts';
import { installOutsideRoute } from './outsideRoute.ts';
import type { OutsideTools } from './outsideTools.ts';
import { buildProjectTools } from '@vantora/tools/outside/projectTools.ts';

test.each([
  { hasKey: false, signedIn: false, status: 401, says: '' },
  { hasKey: true, signedIn: false, status: 403, says: '"code":-32001,"message":"Sign in first."' },
  { hasKey: true, signedIn: true, status: 405, says: '' },
])('key $hasKey, signed in $signedIn: $status', async ({ hasKey, says, signedIn, status }) => {
  const routes = new Hono<ServerEnv>();
  // `request` sends a GET, so even the last row ends at the method check. That is why an empty
  // `outside` is enough: its functions are taken out of it but not called.
  const parts = {
    key: { proves: async () => hasKey },
    account: () => ({ signedIn: async () => signedIn, signInFirst: 'Sign in first.' }),
    outside: {} as OutsideTools,
    uses: createToolUses(() => {}),
  };
  installOutsideRoute(routes, parts, { lastUsedAt: null, seen: new Map() });
  const answer = await routes.request('/mcp');
  expect([answer.status, await answer.text()]).toEqual([status, expect.stringContaining(says)]);
});

test('another program’s work goes on while it waits for an answer, and ends when it is quiet', async () => {
  const { project, table } = await openJobs();
  const runs = createOutsideRuns(table, 1);
  onTestFinished(runs.endAll);
  const written = { ok: true, entryId: 'step', files: [] } as unknown as WriteAnswer;
  await runs.during(project, 'Claude', async () => {
    // The change is finished after this line while `during` is still open, so the check below
    // shows that the card follows the whole call and not the single write.
    await runs.change(project, 'Claude', 'Larger title', async () => written);
    // Timers fire in their order: the run's own has had its turn.
    await new Promise((next) => setTimeout(next, 2));
    expect(table.all()).toMatchObject([{ status: 'running' }]);
  });
  // The end comes some time after `during` returns, so the table is asked repeatedly. The 30
  // seconds are a limit, not a wait.
  await vi.waitFor(() => expect(table.all()).toMatchObject([{ status: 'done' }]), { timeout: 30_000 });
});

test('another program writes texts of the film only, each under the one name that its history knows', async () => {
  const { project, table } = await openJobs();
  await writeFile(join(project, 'clip.mp4'), '\0');
  const written: string[] = [];
  // `onWritten` collects the paths that were really written, so a refusal that wrote all the same
  // would show in the list.
  const writes = createProjectWrites({
    historyOf: async () => undefined,
    onWritten: ({ files }) => written.push(...files),
  });
  const { tools } = buildProjectTools({} as never, { writes }, createOutsideRuns(table)).inProject;
  const write = tools.find(({ name }) => name === 'file.write')!;
  const call = { project, signal: new AbortController().signal };
  const refused = [];
  // One path into a dot folder with backslashes, one file that is no text, and one good path
  // spelled loosely: `./scenes//a.html` must be reported as `scenes/a.html`.
  for (const file of ['.git\\hooks\\pre-commit', 'clip.mp4', './scenes//a.html'])
    refused.push((await callTool(write, { file, text: 'new', label: 'Change' }, call)).isError);
  expect([refused, written]).toEqual([[true, true, undefined], ['scenes/a.html']]);
});

test('another program reads and lists no file whose name begins with a dot, nor one behind a link', async () => {
  const { project, table } = await openJobs();
  await Promise.all(['.env', 'notes.md'].map((file) => writeFile(join(project, file), 'secret')));
  // The link has a harmless name and its target is relative to the project folder, so the name
  // alone does not give `.env` away.
  await symlink('.env', join(project, 'linked.txt'));
  const { tools } = buildProjectTools({} as never, { writes: {} as never }, createOutsideRuns(table)).inProject;
  const use = async (name: string, input: object) => {
    const answer = await callTool(
      tools.find((tool) => tool.name === name)!,
      input,
      {
        project,
        signal: new AbortController().signal,
      },
    );
    return JSON.stringify(answer);
  };
  const read = (file: string) => use('file.read', { file });
  // `notes.md` holds the same word as `.env`, which proves that reading works and that the other
  // three answers lack the word because they were refused.
  const said = await Promise.all(['.env', 'scenes/../.env', 'linked.txt', 'notes.md'].map(read));
  expect(said.map((words) => words.includes('secret'))).toEqual([false, false, false, true]);
  expect(await use('file.list', {})).not.toContain('.env');
});
