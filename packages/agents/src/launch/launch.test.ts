/*
 * Tries parts of a start against real files: the entry in the Hermes settings, the question to a
 * program what it can do, and the sweep of private folders. Each test has a fresh `home`, which
 * serves as settings folder, search path or temporary directory.
 */
import { mkdir, mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { parse } from 'yaml';

import { makePrivateFolder, sweepPrivateFolders } from '../processes/spawnPlan.ts';
import { addHermesEntry } from './ownSettings.ts';
import { createProgramFeatures } from './programFeatures.ts';

let home: string;
beforeEach(async () => void (home = await mkdtemp(join(tmpdir(), 'vna-launch-'))));
afterEach(() => rm(home, { recursive: true, force: true }));

/**
 * Values that reading and rewriting YAML could change: a number too large for a double, a leading
 * plus, leading zeros, quoted digits, an empty value and a line long enough to be folded.
 */
const own = `# Mine
chat:
  channel: 1234567890123456789
  phone: +4915112345678
  pin: 007
  quoted: "12"
  unset:
  prompt: ${'word '.repeat(30)}end
`;

test.each([
  { why: 'no servers', text: own },
  { why: 'another server', text: `${own}mcp_servers:\n  mine:\n    port: 0800\n` },
  { why: 'nothing in it', text: '' },
])('settings with $why get the app’s entry once, and keep every letter of the person’s', async ({ text }) => {
  const [env, file] = [{ HERMES_HOME: home }, join(home, 'config.yaml')];
  await writeFile(file, text);
  // The calls run one after the other, so the second finds the entry of the first and adds
  // nothing.
  expect([await addHermesEntry(env), await addHermesEntry(env)]).toEqual([true, false]);
  const written = await readFile(file, 'utf8');
  // The entry may only come after the person's text, which has to stand unchanged at the
  // beginning.
  expect(written.slice(0, text.length)).toBe(text);
  expect(parse(written)).toMatchObject({ mcp_servers: { vna_media: { timeout: 600 } } });
});

test('a variable that is set to nothing names no folder of its own', async () => {
  await addHermesEntry({ HERMES_HOME: '', HOME: home });
  expect(await readFile(join(home, '.hermes', 'config.yaml'), 'utf8')).toContain('vna_media');
});

test.skipIf(process.platform === 'win32')(
  'a Codex that was cut off before it said what it can do is asked again',
  async () => {
    // Until the file `well` exists, the script kills itself before it prints anything.
    const script = `#!/bin/sh\n[ -e '${home}/well' ] || kill -KILL $$\necho app-server\n`;
    await writeFile(join(home, 'codex'), script, { mode: 0o755 });
    // One instance serves both questions, so the second answer shows that the failed one was not
    // kept.
    const programs = createProgramFeatures();
    const isServer = async () => (await programs.of('codex', { PATH: home })).appServer === true;
    const first = await isServer();
    await writeFile(join(home, 'well'), '');
    expect([first, await isServer()]).toEqual([false, true]);
  },
);

test('private folders of an app that was killed go with the next start, those of a running one stay', async () => {
  vi.stubEnv('TMPDIR', home);
  onTestFinished(() => void vi.unstubAllEnvs());
  const own = await makePrivateFolder('run');
  await mkdir(join(home, 'vna-run-999999999-abcdef'));
  await sweepPrivateFolders();
  expect(await readdir(home)).toEqual([basename(own)]);
});
