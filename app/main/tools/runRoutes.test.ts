/*
 * Checks the routes a running agent uses for tools, steering, warnings and inspection, by sending
 * requests and comparing status and body. `openRoutes` sets up one job whose rights are opened
 * under `key`, and returns a function that posts with that job's token. Flag values are shared by
 * the whole module, so the test that changes them must put them back.
 */
import { createJobControls } from '@vantora/runs/jobControls.ts';
import { openJobs } from '@vantora/runs/jobs.testkit.ts';
import { createRunRights } from '@vantora/runs/runRights.ts';
import { takeFlagValues } from '@vantora/system/flags/flags.ts';
import { Hono } from 'hono';
import { expect, onTestFinished, test } from 'vitest';
import { createPluginWarnings } from '@vantora/tools/pluginWarnings.ts';
import { createToolUses } from '@vantora/tools/toolUses.ts';
import type { ServerEnv } from '../server/slots.ts';
import { buildRepoTools } from '@vantora/tools/families/repoTools.ts';
import { installRunRoutes, type RunRouteParts } from './runRoutes.ts';

/** The routes of one agent at work. Answers how it asks them. */
async function openRoutes() {
  // One job is sent and handed out for any key, so which keys are accepted depends on the rights
  // alone.
  const { project, send, table } = await openJobs();
  const job = send();
  const rights = createRunRights(() => '/');
  const { token } = rights.open('key', { engine: 'codex', projectPath: project });
  const routes = new Hono<ServerEnv>();
  // The cast lets the test pass just the parts that these requests touch.
  installRunRoutes(routes, {
    runs: { jobOfTools: () => job, controls: createJobControls(table), table },
    payer: () => undefined,
    rights,
    families: [buildRepoTools({ table })],
    uses: createToolUses(() => {}),
    warned: createPluginWarnings(() => false),
    questions: {},
    gateway() {},
    momentBundles() {},
    onClient() {},
  } as unknown as RunRouteParts);
  // The MCP route expects a client that accepts both JSON and an event stream, so both are named;
  // the other routes get the same headers.
  const headers = {
    authorization: `Bearer ${token}`,
    accept: 'application/json, text/event-stream',
    'content-type': 'application/json',
  };
  // Status and body are joined into one text, such as `200 {"text":null}`, so a single comparison
  // covers both.
  return async (route: string, body: unknown) => {
    const answer = await routes.request(`/mcp/${route}`, { method: 'POST', headers, body: JSON.stringify(body) }, {});
    return `${answer.status} ${await answer.text()}`;
  };
}

test('a flag that is switched on gives a running agent its tools with the next listing', async () => {
  const ask = await openRoutes();
  onTestFinished(() => takeFlagValues({}));
  // Both listings go to the same routes with the same token, so a difference can come only from
  // the flag being read anew.
  const listWith = (isOn: boolean) => {
    takeFlagValues({ 'desktop-repos': isOn });
    return ask('image/key', { jsonrpc: '2.0', id: 1, method: 'tools/list' });
  };
  expect(await listWith(false)).toContain('"tools":[]');
  expect(await listWith(true)).toContain('repo_search');
  expect(await ask('media/key', {})).toContain('"repo_search"');
  // A wrong argument type is an error of the tool and not of the request, so the status stays 200
  // and the answer carries `isError`.
  expect(await ask('media/key/repo_search', { query: 1 })).toMatch(/^200 .*"Invalid arguments: .*"isError":true/);
});

// Several rows sit on a limit. A text of 1024 characters plus 11 for the JSON around it makes a
// body of 1035 bytes, which is too large for steering. A warning may hold 24,000 bytes but not
// 24,001. The name `constructor` exists on every plain object by inheritance, so a careless lookup
// in the empty `questions` would find something where 404 is due. Routes ending in `other` use a
// valid token with a key it was not opened for.
test.each([
  { route: 'media/other', body: {}, says: '401' },
  { route: 'media/key', body: {}, says: '200 {"tools":[' },
  { route: 'media/key/-/planned', body: { calls: [], step: 'a', phase: 'end' }, says: '200 {"planned":0}' },
  {
    route: 'media/key/-/planned',
    body: { calls: [], step: 'a', phase: 'middle' },
    says: '400 {"error":"invalid_plan"}',
  },
  { route: 'media/key/podcast.cut', body: {}, says: '404 {"error":"This tool is not available in this run."}' },
  { route: 'steer/other', body: {}, says: '401' },
  { route: 'steer/key', body: {}, says: '200 {"text":null}' },
  { route: 'steer/key', body: { read: 1, notes: 1 }, says: '400' },
  { route: 'steer/key', body: { read: 1.5 }, says: '400' },
  { route: 'steer/key', body: { more: 'x'.repeat(1024) }, says: '413 {"error":"request_too_large"}' },
  { route: 'warn/key', body: { plugin: 'film', message: 'x'.repeat(24_000) }, says: '200' },
  { route: 'warn/key', body: { plugin: 'film', message: 'x'.repeat(24_001) }, says: '400 {"error":"not_a_warning"}' },
  { route: 'inspect/key/constructor', body: {}, says: '404' },
  { route: 'inspect/key/timeline', body: { at: 1, boundary: 2 }, says: '400 {"error":"at, range and boundary' },
])('$route answers $says', async ({ body, route, says }) => {
  const ask = await openRoutes();
  // Compares just the beginning, as long as `says`, so a row can give the status alone or as much
  // of the body as matters.
  expect((await ask(route, body)).slice(0, says.length)).toBe(says);
});
