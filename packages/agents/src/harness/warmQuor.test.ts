/*
 * Counts how often warmQuor starts a launcher, with a small script that adds a dot to a file at
 * each start.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { warmQuor } from './warmQuor.ts';

test('the agent is warmed until it has spoken once for this build', async () => {
  const home = await mkdtemp(join(tmpdir(), 'vantora-quor-'));
  onTestFinished(() => rm(home, { recursive: true }));
  const [launcher, starts] = [join(home, 'launcher.cjs'), join(home, 'starts')];
  await writeFile(
    launcher,
    `const { STARTS, SAYS } = process.env; require('node:fs').appendFileSync(STARTS, '.'); if (SAYS) { console.log(SAYS); setInterval(() => {}, 1000); }`,
  );
  // The first start ends without a word and leaves no marker, so the second starts again. That one
  // speaks, and the third call starts nothing: two dots.
  for (const says of ['', 'done', 'done'])
    await warmQuor({ build: '1', home, launcher, vantora: [], env: { STARTS: starts, SAYS: says } });
  expect(await readFile(starts, 'utf8')).toBe('..');
});
