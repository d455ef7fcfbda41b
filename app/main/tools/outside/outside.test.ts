import { openJobs } from '@vantora/agent-runtime/runs/jobs.testkit.ts';
import type { WriteAnswer } from '@vantora/studio-contracts/history/write.ts';
import { Hono } from 'hono';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ServerEnv } from '../../server/slots.ts';
import { createToolUses } from '../toolUses.ts';
import { installOutsideRoute } from './outsideRoute.ts';
import { createOutsideRuns } from './outsideRuns.ts';
import type { OutsideTools } from './outsideTools.ts';

test.each([
  { hasKey: false, signedIn: false, status: 401, says: '' },
  { hasKey: true, signedIn: false, status: 403, says: '"code":-32001,"message":"Sign in first."' },
  { hasKey: true, signedIn: true, status: 405, says: '' },
])('key $hasKey, signed in $signedIn: $status', async ({ hasKey, says, signedIn, status }) => {
  const routes = new Hono<ServerEnv>();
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
    await runs.change(project, 'Claude', 'Larger title', async () => written);
    // Timers fire in their order: the run's own has had its turn.
    await new Promise((next) => setTimeout(next, 2));
    expect(table.all()).toMatchObject([{ status: 'running' }]);
  });
  await vi.waitFor(() => expect(table.all()).toMatchObject([{ status: 'done' }]), { timeout: 30_000 });
});
