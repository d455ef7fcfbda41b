/*
 * Checks how printed output is turned into something a person can act on: the reason an
 * installation or update failed, the link and code of a sign-in, and the command that updates an
 * agent. Most cases feed in lines or paths directly; one runs a real shell to join runCommand with
 * the sign-in reader. Versions are compared at the end.
 */
import { expect, test } from 'vitest';

import { runCommand } from './runCommand.ts';
import { updateFailure } from './updateWords.ts';
import { setupResult } from './setupWords.ts';
import { createSignInReader } from './signInReader.ts';
import { isOlder } from '@vantora/studio-contracts/updates/isOlder.ts';
import { typedLine, updateCommand } from './updateCommand.ts';

test.each([
  { why: 'a page in place of the script', line: 'page title: Sign in to Hotel WiFi', outcome: 'web-page' },
  { why: 'a page without a title', line: 'page title:', outcome: 'web-page' },
  { why: 'a page that refuses the country', line: 'page title: App unavailable in region', outcome: 'region' },
  { why: 'no connection', line: 'curl: (6) Could not resolve host: claude.ai', outcome: 'offline' },
  { why: 'a full disk', line: 'tar: write error: No space left on device', outcome: 'disk-full' },
  {
    why: 'a folder that an earlier sudo took away',
    line: "npm error EACCES: permission denied, mkdir '/usr/local/o'lib/lib/node_modules/@openai'",
    outcome: 'write-blocked',
    command: String.raw`sudo chown -R "$USER" '/usr/local/o'\''lib/lib/node_modules'`,
  },
  { why: 'anything else', line: 'Segmentation fault', outcome: 'exit-1', command: 'curl | bash' },
])('an installation that failed by $why says what to do', ({ command, line, outcome }) => {
  const step = { kind: 'install', label: 'Codex', command: 'curl | bash', platform: 'linux' } as const;
  const result = setupResult({ code: 1, lines: ['Downloading', line] }, step);
  // The command is compared only in rows that name one; the last row shows that an unknown failure
  // keeps the command that was run.
  expect(result).toMatchObject({ ok: false, outcome, ...(command && { command }) });
  expect(result.message).not.toContain('{label}');
});

test('the page, the code and the mark of a sign-in are found in what a program prints', async () => {
  const device = createSignInReader();
  device.line('! First copy your one-time code: 8F2A-11BC');
  device.line('Press Enter to open https://github.com/login/device in your browser...');
  expect(await device.code()).toEqual({ code: '8F2A-11BC', url: 'https://github.com/login/device' });

  const page = createSignInReader();
  // The id in this address has the shape of a one-time code and must not be taken for one, so code
  // gives null below.
  page.line("If the browser didn't open, visit: https://claude.ai/oauth/authorize?code=true&id=9D1C-250A&state=abc");
  // Tells the reader that no more lines come, so that a code that was never printed can be
  // answered with null.
  page.end();
  expect(await page.link()).toMatch(/state=abc$/);
  expect(await page.code()).toBeNull();
  // The part after # is held against the state in the link: abc fits, old belongs to an earlier
  // page, and a bare x has nothing to compare and passes.
  expect(['x#abc', 'x', 'x#old'].map(page.isEarlier)).toEqual([false, false, true]);
});

test('they are found in coloured lines too', async () => {
  const reader = createSignInReader();
  // The raw string leaves the escapes to the shell's printf, so real colour codes come through the
  // pipe.
  const script = String.raw`printf '\033[94mhttps://auth.test/device\033[0m\n  \033[94m8F2A-11BC\033[0m\n'`;
  const { lines } = await runCommand(
    { program: '/bin/sh', args: ['-c', script] },
    { env: {}, limits: { totalMs: 60_000 }, signal: new AbortController().signal, onLine: reader.line },
  );
  reader.end();
  expect(await reader.code()).toEqual({ code: '8F2A-11BC', url: 'https://auth.test/device' });
  expect(lines).toEqual(['https://auth.test/device', '8F2A-11BC']);
});

test.each([
  ['/home/me/.local/share/claude/versions/2.1.9', 'claude update'],
  ['/opt/homebrew/Caskroom/claude-code/2.1.9/claude', '/opt/homebrew/bin/brew upgrade --cask claude-code'],
  [
    '/home/me/.npm-global/lib/node_modules/@anthropic-ai/claude-code/cli.js',
    'npm install -g --prefix /home/me/.npm-global @anthropic-ai/claude-code@latest',
  ],
  [
    String.raw`C:\Users\me\AppData\Local\Microsoft\WinGet\Packages\Anthropic.ClaudeCode_x\claude.exe`,
    'winget upgrade --id Anthropic.ClaudeCode --exact --accept-source-agreements --accept-package-agreements --disable-interactivity',
  ],
])('the agent at %s is updated the way it was installed', (path, line) => {
  // Name and program are the same in each row, so the path alone decides between the agent's own
  // updater, brew, npm and winget.
  expect(typedLine(updateCommand('claude', 'claude', path)!)).toBe(line);
});

test('an update that may not write names the folder and the command that mends it', () => {
  const lines = ["EACCES: permission denied, rename '/usr/lib/node_modules/@anthropic-ai/claude-code'"];
  // The command names node_modules, not the package inside it, because a rename needs the right to
  // write in the folder above.
  expect(updateFailure({ code: 243, lines }, { label: 'Claude Code', line: 'npm …' })).toMatchObject({
    kind: 'denied',
    command: `sudo chown -R "$USER" '/usr/lib/node_modules'`,
  });
  // Parts count as numbers: 9 is below 12, though as text it would come after. A beta does not
  // count as older than its release, and a lone 3 is enough to beat 2.0.12.
  expect([isOlder('2.0.9', '2.0.12'), isOlder('2.0.12-beta', '2.0.12'), isOlder('3', '2.0.12')]).toEqual([
    true,
    false,
    false,
  ]);
});
