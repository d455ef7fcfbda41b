/*
 * Checks who may change the services and what a change sets off. The two callbacks only note their
 * names in `steps`, which shows their order as well as their absence.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

import { openBackend } from './backend.ts';

const developerBackend = { site: 'https://dev.test', clientId: 'dev' };

test('only a build for trying things out changes its services, by signing out and a new start', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vna-backend-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const steps: string[] = [];
  const open = (channel: { id: string; developerBackend?: typeof developerBackend }) =>
    openBackend({
      channel,
      file: join(folder, 'backend.json'),
      signOut: async () => steps.push('signed out'),
      relaunch: async () => steps.push('started anew'),
    });
  // Another channel gets null, even with a developer backend at hand.
  expect(await open({ id: 'prod', developerBackend }).set('dev')).toBeNull();
  expect(await open({ id: 'canary' }).set('dev')).toEqual({ running: 'prod', chosen: 'prod', devAvailable: false });
  const canary = open({ id: 'canary', developerBackend });
  // The first is already chosen and the second unknown, so there is no step and no file.
  for (const wanted of ['prod', 'other']) await canary.set(wanted);
  expect([steps, readdirSync(folder)]).toEqual([[], []]);

  expect(await canary.set('dev')).toEqual({ running: 'prod', chosen: 'dev', devAvailable: true });
  // `dev` is chosen by now, so repeating it must not restart the app again.
  await canary.set('dev');
  expect(steps).toEqual(['signed out', 'started anew']);
  // The choice takes effect only when the file is read at the next opening.
  expect(open({ id: 'canary', developerBackend }).run).toBe(developerBackend);
});
