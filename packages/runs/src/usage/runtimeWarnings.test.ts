/*
 * Feeds chunks of error output to runtimeWarnings and checks which places it reports, with lines
 * cut across chunks, overlong lines and a change of account.
 */
import { expect, test } from 'vitest';

import { runtimeWarnings } from './runtimeWarnings.ts';

/**
 * One character above the limit of 8000, so the tail is dropped and the rest of that line, up to
 * its line break, is ignored.
 */
const long = 'x'.repeat(8001);

test.each([
  { why: 'a line in two pieces', chunks: ['desktop-agent: a corr', 'ection was lost\r\n'], places: ['steer failed'] },
  {
    why: 'the first kind that fits',
    chunks: ['desktop-agent bridge: cleanup failed\ngit: wrapper failed\n'],
    places: ['cleanup failed', 'wrapper failed'],
  },
  { why: 'refusals and other programs', chunks: ['desktop-agent: refused a tool\nnpm: cleanup failed\n'], places: [] },
  {
    why: 'the rest of an endless line',
    chunks: [long, 'desktop-agent: job 1\ndesktop-agent: odd\n'],
    places: ['runtime'],
  },
  { why: 'another account by now', chunks: ['desktop-agent: job 1 failed\n'], account: 'next', places: [] },
])('$why', ({ chunks, account = 'first', places }) => {
  const found: string[] = [];
  let signedIn = 'first';
  const hear = runtimeWarnings(
    ({ where }) => void found.push(where),
    () => signedIn,
  );
  // Must follow the call above, which remembers the account it began with.
  signedIn = account;
  for (const chunk of chunks) hear(chunk);
  expect(found).toEqual(places);
});
