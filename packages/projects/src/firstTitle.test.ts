/*
 * Runs the title service against a local HTTP server that answers with the row's text, and
 * compares the names that reach `rename` with those expected.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { createFirstTitles } from './firstTitle.ts';

test.each([
  { why: 'gets the title of its first request, once', said: '“Morning ferry.”', names: ['Morning ferry'] },
  { why: 'keeps its name where the answer is no title', said: '../../elsewhere', names: [] },
  { why: 'keeps the name that the person gave meanwhile', said: 'Morning ferry', isNamed: true, names: [] },
])('a project that nobody named $why', async ({ said, isNamed, names }) => {
  const service = createServer((_request, response) => {
    // Forgetting before the answer goes out removes the project's token, so the title that then
    // arrives is dropped.
    if (isNamed) titles.forget('/film');
    // The first content part has no text, so the title must be taken from the first part that has
    // some.
    response.end(JSON.stringify({ content: [{}, { text: said }] }));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void service.close());
  await once(service, 'listening');
  const url = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  const given: string[] = [];
  const titles = createFirstTitles({
    findRoute: async () => ({ url, token: 'token', model: 'small', release() {} }),
    rename: async (_project, name) => given.push(name),
    log() {},
  });
  titles.expect('/film');
  // The first job uses up the wait; the second must ask for nothing.
  for (const instruction of ['A ferry at dawn', 'Slower'])
    await titles.hear({ kind: 'run', status: 'running', projectPath: '/film', engine: 'claude', instruction });
  expect(given).toEqual(names);
});
