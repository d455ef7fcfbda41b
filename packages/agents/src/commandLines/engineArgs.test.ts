/*
 * Checks the command lines that engineArgs builds, one table row for each rule that a change could
 * quietly break. A row lays its options over a plain run and names a fragment that the line must
 * hold, one that it must not, or both.
 */
import { expect, test } from 'vitest';

import { engineArgs } from './engineArgs.ts';
import type { RunOptions } from './runOptions.ts';

/**
 * /read stands in both lists on purpose: the rows on write access expect it to be held back while
 * /write stays open.
 */
const plain: RunOptions = { access: 'auto', session: 'new', readDirs: ['/read', '/write'], readOnlyDirs: ['/read'] };
const tools = { url: 'http://127.0.0.1:9/tools', token: 'secret' };

test.each<{ why: string; engine: string; options?: Partial<RunOptions>; has?: string; not?: string }>([
  { why: 'Claude asks through the app', engine: 'claude', options: { asks: true }, has: '--permission-prompts host' },
  { why: 'or nobody', engine: 'claude', has: '--permission-prompts none' },
  { why: 'what may only be read is not written', engine: 'claude', has: 'Edit(//read/**)', not: '(//write' },
  {
    why: 'a damaged id begins anew',
    engine: 'claude',
    options: { resume: '--help' },
    has: '--session-id new',
    not: '--help',
  },
  {
    why: 'writers of a new film never get full access',
    engine: 'codex',
    options: { access: 'full', mode: 'onboarding' },
    has: '--sandbox workspace-write',
    not: 'bypass',
  },
  { why: 'Codex may write where the person lets it', engine: 'codex', has: '--add-dir /write', not: '--add-dir /read' },
  {
    why: 'Claude refuses a tool server whose tools are named',
    engine: 'claude',
    options: { tools },
    has: '"vna_media":',
    not: '"tools"',
  },
  { why: 'Copilot wants them named', engine: 'copilot', options: { tools }, has: '"tools":["*"]' },
  {
    why: 'Codex trusts no settings of a project',
    engine: 'codex',
    options: { appServer: true, untrusted: ['/film "1"', '/'] },
    has: String.raw`projects={"/film \"1\""={trust_level="untrusted"},"/"={trust_level="untrusted"}}`,
  },
  { why: 'Copilot takes one word', engine: 'copilot', options: { resume: 'abc' }, has: '--resume=abc' },
  { why: 'an unknown effort is left out', engine: 'openclaw', options: { effort: 'heroic' }, not: '--thinking' },
])('$why', ({ engine, options, has = '', not }) => {
  // Joining with spaces lets a row match a flag together with its value, such as "--add-dir
  // /write". The row's options are spread last, so they win over the plain ones.
  const line = engineArgs(engine, '/film', { ...plain, ...options }).join(' ');
  expect(line).toContain(has);
  if (not) expect(line).not.toContain(not);
});
