/*
 * Runs the log against real files in a temporary folder, and the stripping of addresses against
 * plain strings.
 */
import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createLogFile, logFailure, withoutQueries } from './logFile.ts';

// Only whitespace, a quote or an angle bracket ends a query, so the `),` after `access_token=1`
// goes with it.
test.each([
  ['opened http://127.0.0.1:80/?code=secret now', 'opened http://127.0.0.1:80/ now'],
  ['(https://a.example/x#access_token=1), https://b.example/?q="', '(https://a.example/x https://b.example/"'],
  ['is it there? yes#1', 'is it there? yes#1'],
])('%s', (line, logged) => {
  expect(withoutQueries(line)).toBe(logged);
});

test('a full log makes room, and a failure tells its causes', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-log-'));
  const file = join(folder, 'app.log');
  // Exactly 4 MiB already counts as full, so the next line moves this file to `app.log.1`.
  await writeFile(file, 'x'.repeat(4 * 1024 * 1024));
  logFailure(createLogFile(file), 'save', new Error('not saved', { cause: new Error('disk full') }));
  expect((await stat(`${file}.1`)).size).toBe(4 * 1024 * 1024);
  expect(await readFile(file, 'utf8')).toMatch(/\[save\] Error: not saved\nCaused by Error: disk full/);
  const whole = /not saved\n +at .*logFile\.test\.ts[^]*Caused by Error: disk full\n +at/;
  // `logFailure` doesn't return the promise behind its second line, so the test has to poll for
  // it.
  await expect.poll(() => readFile(file, 'utf8')).toMatch(whole);
  await rm(folder, { recursive: true });
});
