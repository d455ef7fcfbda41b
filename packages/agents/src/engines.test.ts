/*
 * Pins down rules of the package that are easy to break unnoticed: what access an agent gets, how
 * its arguments are merged, when a limit ends, and which model, keychain item or guide belongs to
 * it. The tests hand small inputs straight to the functions and compare the results. They share
 * nothing but the fixed `noon`, so their order does not matter.
 */
import { expect, test } from 'vitest';

import { coreGuideText, guideFingerprint } from './guidance/coreGuide.ts';
import { codexServerAnswer } from './codex/session.ts';
import { codexAccessCheck } from './codex/threadFacts.ts';
import { claudeCredentialItem } from './environment/agentHomes.ts';
import { mergeProfileArgs } from './harness/modProfile.ts';
import { canApproveCommand } from './launch/antigravity.ts';
import { inAskRange } from './launch/programFeatures.ts';
import { limitReset } from './limits/limitReset.ts';
import { modelPicks } from './models/modelFacts.ts';

// The first two columns are what the thread reports, the third is the verdict. More access than
// was asked for is refused, and so is a sandbox type that nobody knows; less access gets a verdict
// of its own.
test.each([
  ['workspaceWrite', 'on-request', 'same'],
  ['workspaceWrite', 'never', 'limited'],
  ['readOnly', 'on-request', 'read-only'],
  ['dangerFullAccess', 'on-request', 'refused'],
  ['somethingNew', 'on-request', 'refused'],
])('a Codex thread that got %s and %s is %s', (type, approvalPolicy, kind) => {
  // The request writes `workspace-write` where the reply has `workspaceWrite`, so the check has to
  // match the two spellings. The reviewer stays equal, which leaves policy and sandbox as the only
  // differences.
  const asked = { sandbox: 'workspace-write', approvalPolicy: 'on-request', approvalsReviewer: 'auto_review' } as const;
  expect(codexAccessCheck(asked, { ...asked, approvalPolicy, sandbox: { type } }).kind).toBe(kind);
});

test('Codex is granted nothing beyond the access of its run', () => {
  // The last method is made up: an unknown request must get an error, never a result that could
  // pass for consent.
  const methods = ['item/commandExecution/requestApproval', 'item/permissions/requestApproval', 'new/thing'];
  expect(methods.map((method) => codexServerAnswer(method, { permissions: { network: true } }, false))).toEqual([
    { result: { decision: 'decline' } },
    { result: { permissions: {}, scope: 'turn' } },
    { error: expect.objectContaining({ code: -32_601 }) as unknown },
  ]);
  // The number is found behind a program name as well, and the major version counts: 1.160.0 is
  // outside although its minor number equals that of 0.160.0.
  expect(['0.158.9', 'codex-cli 0.160.0', '1.160.0'].map(inAskRange)).toEqual([false, true, false]);
});

test('a profile adds to the arguments of the app, and takes the place of only the servers that it names', () => {
  const given = [
    '--allowedTools',
    'Read,mcp__old__a,mcp__older',
    '--mcp-config',
    '{"mcpServers":{"old":{}}}',
    '--settings',
    '{"env":{"A":"1"},"x":1}',
  ];
  const none = {
    allowedTools: [],
    disallowedTools: [],
    pluginDirs: [],
    replacesMcpServers: [],
    settings: {},
    hostNames: {},
  };
  // `mcp__old__a` goes with its server, while `mcp__older` stays although its name begins alike.
  // Without `old` no server is left, so `--mcp-config` disappears too. The two `env` objects are
  // joined key by key.
  expect(
    mergeProfileArgs(given, {
      ...none,
      allowedTools: ['Look'],
      replacesMcpServers: ['old'],
      settings: { env: { B: '2' } },
      pluginDirs: ['/p'],
    }),
  ).toEqual([
    ...[
      '--allowedTools',
      'Read,mcp__older,Look',
      '--settings',
      '{"env":{"A":"1","B":"2"},"x":1}',
      '--plugin-dir',
      '/p',
    ],
  ]);
  // The app has set `x` to 1, so a profile that wants 2 is stopped with an error and does not
  // silently win.
  expect(() => mergeProfileArgs(given, { ...none, settings: { x: 2 } })).toThrow('already set it');
});

test('only a command that can do nothing but look may be allowed', () => {
  // Each refused entry tries another way past a simple look at the first word: a substitution, a
  // second line, a wildcard, a longer name that starts with `ls`, another program, and a character
  // that reverses how text is shown.
  const commands = ['ls -la assets', 'ls $(rm x)', 'ls\nrm x', 'ls *', 'lsof', 'git status', 'ls\u202E'];
  expect(commands.filter(canApproveCommand)).toEqual(['ls -la assets']);
});

/**
 * A Tuesday in local time. 11am has passed by then, so it means the next day, 23 hours on, and
 * `Mon` means 7 January. Texts with an offset are compared in UTC: 09:00 +0100 is 08:00.
 */
const noon = new Date(2030, 0, 1, 12).getTime();
test.each([
  ['Usage limit reached|1893456000', 1_893_456_000_000],
  ['Quota used up. Resets in 1h30m.', noon + 5_400_000],
  ["You've hit your limit · resets 11am (Europe/Oslo)", noon + 23 * 3_600_000],
  ['Try again at Jan 3rd, 2030 12:00 PM.', noon + 48 * 3_600_000],
  ['Resets Mon 3pm', new Date(2030, 0, 7, 15).getTime()],
  ['Your limit resets Feb 5, 3:30pm and then', new Date(2030, 1, 5, 15, 30).getTime()],
  ['try again on 2030-03-01 09:00 +0100', Date.UTC(2030, 2, 1, 8)],
  ['resets at 2030-03-01 15:00 UTC', Date.UTC(2030, 2, 1, 15)],
  ['Try again later.', undefined],
])('the end of a limit is read from “%s”', (text, resetsAt) => {
  expect(limitReset(text, noon).resetsAt).toBe(resetsAt);
});

test('a named pick moves only to a model that is listed, and never onto another pick', () => {
  const models = ['haiku', 'opus'].map((id) => ({ id, name: id, effortOptions: ['low'] })) as never[];
  // Reads back only the first pick, after storing the given model for `quick`.
  const quick = (model: string) => modelPicks(JSON.stringify({ quick: { model, effort: 'low' } }), models)[0]!.id;
  // `unknown` is not listed and `opus` belongs to another pick, so both fall back to `sonnet`.
  expect(['haiku', 'unknown', 'opus'].map(quick)).toEqual(['haiku', 'sonnet', 'sonnet']);
});

test('each account of Claude Code has its own item in the keychain', () => {
  const homes = [
    {},
    { CLAUDE_CONFIG_DIR: '/work' },
    { CLAUDE_CONFIG_DIR: '/work', CLAUDE_SECURESTORAGE_CONFIG_DIR: '' },
  ];
  // A folder of its own adds eight hex digits to the name. The pattern checks their form, not
  // their value.
  expect(homes.map((env) => claudeCredentialItem(env).service)).toEqual([
    'Claude Code-credentials',
    expect.stringMatching(/^Claude Code-credentials-[\da-f]{8}$/),
    'Claude Code-credentials',
  ]);
});

test('an agent that the app checks for is not told to check', () => {
  expect(['claude', 'agy'].map((engine) => coreGuideText(engine).includes('vantora check --json'))).toEqual([
    true,
    false,
  ]);
  // A set drops duplicates, so a size of 3 means that no two of these engines share a fingerprint.
  expect(new Set(['codex', 'agy', 'quor'].map((engine) => guideFingerprint(engine))).size).toBe(3);
});
