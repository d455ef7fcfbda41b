import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createLogFile, describeFailure, withoutQueries } from './logFile.ts';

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
  await writeFile(file, 'x'.repeat(4 * 1024 * 1024));
  createLogFile(file)(describeFailure(new Error('not saved', { cause: new Error('disk full') })));
  expect((await stat(`${file}.1`)).size).toBe(4 * 1024 * 1024);
  expect(await readFile(file, 'utf8')).toMatch(/not saved[^]*Caused by Error: disk full/);
  await rm(folder, { recursive: true });
});
