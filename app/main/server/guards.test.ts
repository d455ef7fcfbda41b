/*
 * Puts two guards in front of catch-all routes that answer 200, so that any other status comes
 * from the guard itself. The first test varies the asker, the path and the bridge channel while
 * nobody is signed in. The second asks the same things before and after the video tools arrive.
 */
import { Hono } from 'hono';
import { expect, test } from 'vitest';
import { signedInGuard } from './signedInGuard.ts';
import type { ServerEnv } from './slots.ts';
import { createVideoToolsGate } from './videoToolsGate.ts';

test.each([
  { kind: 'window', path: '/api/projects', status: 200 },
  { kind: 'tab', path: '/api/projects', status: 403 },
  { kind: 'tab', path: '/desktop-bridge/invoke', channel: 'projects:list', status: 422 },
  { kind: 'tab', path: '/desktop-bridge/invoke', channel: 'account:status', status: 200 },
  { kind: 'tab', path: '/index.html', status: 200 },
  { kind: 'tab', projectPath: undefined, path: '/desktop-bridge/invoke', channel: 'projects:list', status: 200 },
])(
  'while nobody is signed in, a $kind that asks $path $channel gets $status',
  async ({ kind, path, channel, status, ...of }) => {
    const account = { signedIn: async () => false, signInFirst: 'Sign in first.' };
    const guard = signedInGuard(
      () => account,
      async () => channel,
    );
    const routes = new Hono<ServerEnv>().use(guard).all('*', ({ text }) => text(''));
    // The third argument becomes Hono's environment, where the guard finds the asker. A row
    // without `projectPath` keeps '/film'; the last row spreads `undefined` over it, which turns
    // 422 into 200 for the same channel.
    expect(
      (await routes.request(path, {}, { asker: { kind, readers: [{ projectPath: '/film', ...of }] } })).status,
    ).toBe(status);
  },
);

test('what needs the video tools comes back when they are there, and pages are then built anew', async () => {
  let areReady = false;
  let land = () => {};
  const coming = new Promise<void>((settle) => (land = settle));
  const gate = createVideoToolsGate(
    () => ({ areReady: () => areReady, need: () => coming, whyNot: () => 'On their way.' }),
    () => {},
  );
  const routes = new Hono().use(gate.middleware).all('*', ({ text }) => text(''));
  // Only the address with `vna-proxy` waits for the tools; the plain file is served either way.
  const look = async () => [
    (await routes.request('/api/projects/film/preview/a.mov')).status,
    (await routes.request('/api/projects/film/preview/a.mov?vna-proxy=auto')).status,
    await gate.marking(async () => 'files')('/film'),
  ];
  expect(await look()).toEqual([200, 503, 'files:video-tools-pending']);
  // Set before `land`, so that whatever waits for `need` finds the tools ready when it wakes.
  areReady = true;
  land();
  expect(await look()).toEqual([200, 200, 'files']);
});
