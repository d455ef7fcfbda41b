/*
 * Checks that connecting a chat app adds the `vantora` server to its settings and leaves the rest
 * as the person wrote it. The text functions are tried on strings, with a second pass that must
 * change nothing. The functions that work on files are tried in a project folder of the test's
 * own, where the bytes left on disk are compared.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openJobs } from '@vantora/runs/jobs.testkit.ts';
import { addAgyEntry } from './agyEntry.ts';
import { connectChatApp, reconnectSettings, withJsonEntry, withTomlTable } from './connectChatApp.ts';

const launcher = { command: '/data/bin/vantora', args: ['mcp'] };
const own = '[mcp_servers.vantora]\ncommand = "/data/bin/vantora"\nargs = ["mcp"]\n';

// In TOML the keys below a header belong to its table, so the new table goes after the person's
// top-level keys. `"vantora"` in quotes is the same key as without them, and its `env` table goes
// with it; `vantora2` only begins alike and must stay.
test.each([
  { why: 'an empty file gets the table', before: '', after: own },
  { why: 'the table comes last', before: 'model = "x" # mine\n', after: `model = "x" # mine\n\n${own}` },
  {
    why: 'an old table goes with those below it, comments on the next one stay',
    before:
      'a = 1\n\n[mcp_servers."vantora"]\nurl = "http://old"\n[mcp_servers.vantora.env]\nK = "v"\n\n# next\n[mcp_servers.vantora2]\nb = 2\n',
    after: `a = 1\n\n${own}\n# next\n[mcp_servers.vantora2]\nb = 2\n`,
  },
  { why: 'a second time changes nothing', before: `# hi\n${own}`, after: `# hi\n${own}` },
])('Codex: $why', ({ before, after }) => {
  expect(withTomlTable(before, launcher)).toBe(after);
  expect(withTomlTable(after, launcher)).toBe(after);
});

test('Codex: settings that a table of its own would make unreadable stay as they are', async () => {
  const file = join((await openJobs()).project, 'config.toml');
  // TOML does not let a later `[mcp_servers.vantora]` header extend an inline table, so adding one
  // would break the whole file. The call has to fail before it writes.
  const inline = 'mcp_servers = { other = { command = "x" } }\n[mcp]\na = 1\n';
  await writeFile(file, inline);
  await expect(connectChatApp('codex', file, launcher)).rejects.toThrow('in one line of config.toml');
  expect(await readFile(file, 'utf8')).toBe(inline);
});

test('Claude: other servers and comments stay', () => {
  const text = withJsonEntry('{"theme":"dark","mcpServers":{"other":{"command":"x"}}}', launcher);
  expect(JSON.parse(text)).toEqual({ theme: 'dark', mcpServers: { other: { command: 'x' }, vantora: launcher } });
  expect(withJsonEntry(text, launcher)).toBe(text);
  // `[^]*` also matches line breaks. The pattern asks for the entry to stand before the comment
  // that was kept.
  expect(withJsonEntry('{ // mine\n}', launcher)).toMatch(/"vantora"[^]*\/\/ mine/);
});

test('settings that cannot be read are kept as they are beside new ones, whatever is connected later', async () => {
  const file = join((await openJobs()).project, 'settings.json');
  // Cut off in the middle, so it does not parse: new settings take its place, and the old text
  // moves to `backupPath`.
  await writeFile(file, '{"mcpServers": {');
  const { backupPath = '', parseError } = await connectChatApp('claude-desktop', file, launcher);
  expect([parseError, JSON.parse(await readFile(file, 'utf8'))]).toEqual([true, { mcpServers: { vantora: launcher } }]);
  await writeFile(file, '{}');
  // The second connection must not use the first backup's path again, or the only copy of the
  // unreadable text would be gone.
  expect((await connectChatApp('claude-desktop', file, launcher)).backupPath).not.toBe(backupPath);
  expect(await readFile(backupPath, 'utf8')).toBe('{"mcpServers": {');
});

test('after a new key the addresses with the old one have it, and no other byte has changed', async () => {
  const file = join((await openJobs()).project, 'config.toml');
  // The Windows line ends and the second address, with a token of its own, show that nothing but
  // the old key is replaced.
  const settings = (key: string) =>
    `# mine\r\na = "http://127.0.0.1:1/mcp?token=${key}"\r\nb = "http://127.0.0.1:2/mcp?token=other"\r\n`;
  await writeFile(file, settings('old'));
  // The path ending in `.gone` does not exist: it is passed over without an error and is not in
  // the list of changed files.
  expect(await reconnectSettings('old', 'http://127.0.0.1:1/mcp?token=new', [`${file}.gone`, file], () => {})).toEqual([
    file,
  ]);
  expect(await readFile(file, 'utf8')).toBe(settings('new'));
});

test('Antigravity gets its entry once: taken out by the person, it stays out', async () => {
  const { project } = await openJobs();
  const entry = {
    file: join(project, 'a/mcp.json'),
    marker: join(project, 'marker'),
    command: 'vantora',
    withComputer: false,
  };
  // Neither file exists yet, so this call writes both the entry and the marker.
  await addAgyEntry(entry);
  expect(await readFile(entry.file, 'utf8')).toContain('"--run"');
  // Stands for the person removing the entry. The marker is still there while the server is not,
  // so the next call returns before it writes anything.
  await writeFile(entry.file, '{}');
  await addAgyEntry(entry);
  expect(await readFile(entry.file, 'utf8')).toBe('{}');
});
