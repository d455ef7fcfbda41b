/*
 * Drives the compose actions through a pick and several sends, with an event emitter as the window
 * and a replaceable function as the page. The picture is handed over first, because paths that
 * were not handed over are turned down.
 */
import type { AppWindow } from '@vantora/shell/types.ts';
import type { PresenceAsk } from '@vantora/studio-contracts/bridge/areas/presence.ts';
import { EventEmitter } from 'node:events';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { handOver } from '@vantora/projects/handedPaths.ts';
import { createComposeActions } from './composeActions.ts';

test('the overlay gets tokens and pictures, never a path, and an answer even when the page goes away', async () => {
  const picture = join(import.meta.dirname, '../../../resources/films/first-boat-to-holm/assets/harbour.webp');
  handOver([picture]);
  const events = new EventEmitter();
  const on = (name: string, hear: () => void) => (events.on(name, hear), () => events.off(name, hear));
  // Reads `compose` when it is called, not here, so it may stand above that constant. It answers
  // while `emit` is still running, which works because the relay is registered before the ask goes
  // out.
  let page: (ask: PresenceAsk) => unknown = ({ id }) => compose.answered({ kind: 'files', id, files: [picture] });
  const compose = createComposeActions({
    window: async () => ({ on, closed: false }) as unknown as AppWindow,
    emit: (_channel, ask) => void page(ask as PresenceAsk),
    target: () => ({ token: 'now', projectPath: '/Film' }),
  });
  const { signal } = new AbortController();
  const picked = await compose.act({ kind: 'pick-files' }, signal);
  expect(picked).toMatchObject({
    files: [{ name: 'harbour.webp', picture: expect.stringMatching(/^data:image\/jpeg/) }],
  });
  // This path never went through `handOver`, so the whole answer is refused and no token is made.
  page = ({ id }) => compose.answered({ kind: 'files', id, files: ['/etc/passwd'] });
  expect(await compose.act({ kind: 'pick-files' }, signal)).toMatchObject({ message: 'Pick those files again.' });

  const send = { kind: 'send' as const, words: 'Red', files: 'files' in picked ? [picked.files[0]!.token] : [] };
  expect(await compose.act({ ...send, token: 'old' }, signal)).toMatchObject({
    message: expect.stringContaining('Open Compose'),
  });
  const asks: PresenceAsk[] = [];
  // `push` returns the new length, 1, so the event fires: the page loads anew instead of
  // answering.
  page = (ask) => asks.push(ask) && events.emit('loaded');
  expect(await compose.act({ ...send, token: 'now' }, signal)).toMatchObject({
    message: expect.stringContaining('stopped before'),
  });
  // The page got the real path back for the token, and no listener is left on the window.
  expect([asks, events.eventNames()]).toMatchObject([[{ projectPath: '/Film', files: [picture] }], []]);
});
