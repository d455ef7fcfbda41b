/*
 * Takes one avatar from its order through consent to being able to speak, against the making test
 * kit. Two makers share one records folder, which shows what survives in the records and what
 * lives in a maker's memory.
 */
import sharp from 'sharp';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openMaking } from '../making.testkit.ts';
import { createAvatarMaker } from './createAvatar.ts';

test('an avatar waits for the consent of whoever is in it, is paid once, and is told of when it can speak', async () => {
  const { close, parts, project, spent, tell } = await openMaking();
  const stop = new AbortController();
  onTestFinished(async () => {
    // Ends the background watch before the service it polls is closed.
    stop.abort();
    await close();
  });
  const file = join(project, 'ada.jpg');
  await sharp({ create: { width: 64, height: 64, channels: 3, background: '#e8b894' } })
    .jpeg()
    .toFile(file);
  const told: string[] = [];
  const launch = () =>
    createAvatarMaker({
      ...parts,
      ...{ records: project, signal: stop.signal, pollMs: 30, changed: () => undefined },
      notify: ({ body }) => told.push(body),
    });
  const { signal } = stop;
  const ada = { file, name: 'Ada' };

  await tell('orders', { path: '/v3/avatars', method: 'POST', how: 'drop' });
  const maker = launch();
  // The name is trimmed before it is hashed, so 'Ada ' and 'Ada' have the same key and share one
  // order.
  const [one, other] = await Promise.all([maker.create(ada, signal), maker.create({ file, name: 'Ada ' }, signal)]);
  expect(one).toEqual(other);
  if (!('state' in one)) throw new Error(one.answer);
  expect(one).toMatchObject({ state: 'consent', ready: false, consent_url: expect.stringContaining('/consent/') });
  // Consent isn't waited for, so this returns at once; it also starts the watch that fills `told`
  // later.
  const waiting = await maker.settle(one, { name: 'Ada', signal, waitMs: 10 });
  expect(waiting).toEqual(one);

  await fetch(one.consent_url!, { method: 'POST' });
  await expect.poll(() => told).toEqual(['Ada can speak now. Ask Zibbo to use it.']);
  // A new maker has empty maps, so it can recognise the order by the shared records alone.
  const later = await launch().create(ada, signal);
  expect(later).toEqual({ avatar_group_id: one.avatar_group_id, state: 'ready', ready: true });
  expect(await spent()).toEqual(['/v3/avatars']);
  expect(await maker.stateOf('nobody', { signal })).toMatchObject({ state: 'gone' });
});
