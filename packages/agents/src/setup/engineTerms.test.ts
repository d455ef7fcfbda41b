/*
 * Checks who pays for an agent and which account it runs under, against a temporary folder that is
 * made before each test and removed after it. Every call of makeTerms builds new terms over that
 * same folder, so a second call stands for a restart that must find what the first one stored.
 * What is compared is mainly the environment that apply hands back.
 */
import { createSealer } from '@vantora/system/secrets/sealer.ts';
import { mkdtemp, readFile, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';

import { createEngineTerms } from './engineTerms.ts';

let folder: string;
const makeTerms = (hasKeychain = true) =>
  createEngineTerms({ folder, sealer: { ...createSealer({ folder }), usesKeychain: async () => hasKeychain } });
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'vna-terms-'))));
afterEach(() => rm(folder, { recursive: true }));

const shell = { PATH: '/usr/bin', ANTHROPIC_API_KEY: 'sk-shell', ANTHROPIC_AUTH_TOKEN: 'token' };

test.each([
  { choice: 'auto', plan: false, env: {}, key: 'sk-shell', why: 'nobody has a plan, so the terminal’s key pays' },
  { choice: 'auto', plan: true, env: {}, key: undefined, why: 'the plan pays' },
  {
    choice: 'auto',
    plan: true,
    env: { ANTHROPIC_BASE_URL: 'https://proxy.example' },
    key: 'sk-shell',
    why: 'a key for another service stays',
  },
  { choice: 'login', plan: false, env: {}, key: undefined, why: 'only the sign-in counts' },
  { choice: 'shell', plan: true, env: {}, key: 'sk-shell', why: 'the person wants their key' },
])('$choice: $why', async ({ choice, env, key, plan }) => {
  const { apply, billing } = makeTerms();
  await billing.set('claude', choice);
  // With 'auto' the noted plan decides: without one sk-shell stays, with one it is dropped, unless
  // the base URL points to another service.
  billing.notePlan('claude', plan);
  expect((await apply('claude', { ...shell, ...env })).ANTHROPIC_API_KEY).toBe(key);
});

test('an entered key reaches the agent after a new start, and stands in no file', async () => {
  await expect(makeTerms().billing.set('claude', 'entered')).rejects.toThrow('Enter an API key first.');
  await expect(makeTerms(false).billing.set('claude', 'entered', 'sk-own')).rejects.toThrow(
    'cannot store a key safely',
  );
  expect(await makeTerms().billing.set('claude', 'entered', ' sk-own\n')).toBe('auto');
  // The whole environment is compared, so the shell's ANTHROPIC_AUTH_TOKEN must be gone too, and '
  // sk-own\n' must have lost its blank and line break.
  expect(await makeTerms().apply('claude', shell)).toEqual({ PATH: '/usr/bin', ANTHROPIC_API_KEY: 'sk-own' });
  // Read as latin1, each byte becomes one character, so sealed bytes can be searched as well as
  // text.
  for (const name of await readdir(folder))
    expect(await readFile(join(folder, name), 'latin1')).not.toContain('sk-own');
});

test('an added account has a home of its own, and the first one stays where it was', async () => {
  const { accounts, apply } = makeTerms();
  await accounts.begin('codex');
  const home = (await accounts.applyForSignIn('codex', {})).CODEX_HOME!;
  expect(home).toContain(folder);
  // One begin serves one sign-in: the same call a second time no longer gives the new home.
  expect(await accounts.applyForSignIn('codex', {}), 'a later sign-in is for the one in use').toEqual({});
  expect(await apply('codex', {}), 'work goes on in the old one meanwhile').toEqual({});
  await accounts.finish('codex', true, {});
  expect((await apply('codex', {})).CODEX_HOME).toBe(home);
  expect((await accounts.list('codex')).map(({ current, label }) => [label, current])).toEqual([
    ['Account 1', undefined],
    ['Account 2', true],
  ]);
  await accounts.switchTo('codex', 'first');
  expect(await apply('codex', { CODEX_HOME: '/own' })).toEqual({ CODEX_HOME: '/own' });
});
