/*
 * Checks whole runs of the app against the agent package beside this test. The first test follows
 * three runs of the app's own agent through a house that plays the service, the last of them with
 * a token that no longer holds. The second starts Claude Code with two launchers and looks at the
 * arguments that arrive.
 */
import type { Harness } from '@vantora/agents/harness/modProfile.ts';
import { openRuns } from '@vantora/runs/runs.testkit.ts';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openHouse } from '../service/house.ts';

const harness: Harness = {
  launcher: async () => join(import.meta.dirname, 'package/launcher.mjs'),
  profileOn: () => true,
  quorOffered: () => true,
  quorHome: '/nowhere',
  vantora: ['vantora'],
};

test("the app's own agent thinks through the maker's service with a grant of its run", async () => {
  const house = await openHouse();
  onTestFinished(house.close);
  const model = {
    ...{ url: `${house.address}/v1/agent`, token: house.tokenOf('ada') },
    ...{ maxBodyBytes: 1e6, responsesMaxBodyBytes: 1e6 },
  };
  // A spy, so that the end of the test can count how often the tools were closed.
  const close = vi.fn();
  const tools = { open: async () => ({ url: 'http://127.0.0.1:9/mcp/image/a', token: 'run', model }), close };
  const { asked, ended, page, send } = await openRuns({ harness, tools });

  const job = await ended(send('make the title red', { engine: 'quor' }));
  expect(job).toMatchObject({ status: 'done', message: 'The title is red now.' });
  expect(job.log).toContainEqual(expect.objectContaining({ kind: 'step', file: 'index.html' }));
  expect(await page()).toContain('color: red');
  await ended(send('hello', { engine: 'quor' }));
  const [first, second] = await asked();
  // The second run carries on the session of the first, and the token does not show among its
  // arguments.
  expect([second!.session, second!.args.join().includes(model.token)]).toEqual([first!.session, false]);

  // The tools hand out this same object at each opening, so the next run gets the changed token.
  model.token = 'revoked';
  expect(await ended(send('hello', { engine: 'quor' }))).toMatchObject({ status: 'failed' });
  // Three runs but two entries: the refused one leaves none.
  expect(await (await fetch(`${house.address}/dev/ledger`)).json()).toHaveLength(2);
  // The tools are closed after the failed run too.
  expect(close).toHaveBeenCalledTimes(3);
});

test.each([
  { package: 'whole', launcher: harness.launcher, hasProfile: true },
  { package: 'broken', launcher: async () => import.meta.filename.replace('.test.ts', '.mjs'), hasProfile: false },
])('Claude Code works with a package that is $package', async ({ hasProfile, launcher }) => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  onTestFinished(() => warn.mockRestore());
  const { asked, ended, send } = await openRuns({ harness: { ...harness, launcher } });
  expect(await ended(send('hello'))).toMatchObject({ status: 'done' });
  // The profile sentence comes from the launcher's `launchArguments`, so it shows whether the
  // package was used. Without it the run still has to end as done.
  expect((await asked())[0]!.args.join().includes('with the profile vantora-desktop')).toBe(hasProfile);
});
