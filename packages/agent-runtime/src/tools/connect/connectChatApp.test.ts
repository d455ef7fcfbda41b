/*
 * Checks the two edits that put a launcher into a chat app's settings: a TOML table for Codex and
 * a JSON entry for Claude. They work on plain strings, so no settings file is touched. Both must
 * give back the very same text when the entry already stands there, as connectChatApp then writes
 * nothing and isConnected takes it as the sign of a connection.
 */
import { expect, test } from 'vitest';
import { withJsonEntry, withTomlTable } from './connectChatApp.ts';

const launcher = { command: '/data/bin/vantora', args: ['mcp'] };
const own = '[mcp_servers.vantora]\ncommand = "/data/bin/vantora"\nargs = ["mcp"]\n';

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

test('Claude: other servers stay, and settings that cannot be read are left alone', () => {
  const text = withJsonEntry('{"theme":"dark","mcpServers":{"other":{"command":"x"}}}', launcher);
  expect(JSON.parse(text)).toEqual({ theme: 'dark', mcpServers: { other: { command: 'x' }, vantora: launcher } });
  expect(withJsonEntry(text, launcher)).toBe(text);
  // A comment is no JSON, so parsing throws and there is no text to write.
  expect(() => withJsonEntry('{ // mine\n}', launcher)).toThrow('nothing was changed');
});
