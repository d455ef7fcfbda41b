/*
 * Runs `signedInRequest` against a scripted account and a scripted server, and checks both how the
 * call ends and which tokens really went out. Each row lists the tokens that `access` hands out
 * and the statuses that `fetch` answers with, both taken from the front, one per try. A number in
 * `ends` is the final status, a text is part of the error's message.
 */
import { expect, test } from 'vitest';

import { type Access, AccountUnreachable } from './access.ts';
import { signedInRequest } from './signedInRequest.ts';

const accessWith = (token: string): Access => ({
  token,
  owner: 'ada',
  named: null,
  zentrik: 'https://z.test',
  zentrikApi: 'https://api.test',
  snipfoldApi: 'https://s.test',
});

// `sent` is shorter than `tokens` where a try stops early: with `['a', 'a']` the 401 asks for a
// new token, the second `a` equals the refused one, and the call fails before another fetch.
test.each([
  { why: 'a token that serves', tokens: ['a'], statuses: [200], ends: 200, sent: ['a'] },
  { why: 'a refused token is renewed once', tokens: ['a', 'b'], statuses: [401, 200], ends: 200, sent: ['a', 'b'] },
  { why: 'a second refusal is the answer', tokens: ['a', 'b'], statuses: [401, 401], ends: 401, sent: ['a', 'b'] },
  { why: 'renewal gives the same token', tokens: ['a', 'a'], statuses: [401], ends: 'signed out', sent: ['a'] },
  { why: 'nobody is signed in', tokens: [], statuses: [], ends: 'signed out', sent: [] },
  { why: 'the account is out of reach', tokens: ['offline'], statuses: [], ends: 'can’t be reached', sent: [] },
  { why: 'the deadline has passed', tokens: ['a'], statuses: [], left: 0, ends: 'can’t be reached', sent: [] },
])('$why', async ({ tokens, statuses, left = 1000, ends, sent }) => {
  const seen: string[] = [];
  const given = [...tokens];
  const answers = [...statuses];
  const call = signedInRequest({
    access: async () => {
      const token = given.shift();
      if (token === 'offline') throw new AccountUnreachable();
      return token === undefined ? undefined : accessWith(token);
    },
    host: 'zentrikApi',
    timeoutMs: () => left,
    tag: 'test',
    fetch: async (address, { headers } = {}) => {
      expect(String(address)).toBe('https://api.test/v3/x');
      // Matching in any letter case makes a second header, such as the caller's `Authorization`,
      // show up as an extra entry in `seen`.
      const named = Object.entries(headers as Record<string, string>).filter(([name]) => /^authorization$/i.test(name));
      seen.push(...named.map(([, value]) => value.replace('Bearer ', '')));
      return new Response('{}', { status: answers.shift()! }) as never;
    },
  });
  const ended = call('POST', '/v3/x', { a: 1 }, { headers: { Authorization: 'Bearer stolen' } }).then(
    ({ response }) => response.status,
    (failure: Error) => failure.message,
  );
  expect(await ended).toEqual(typeof ends === 'number' ? ends : expect.stringContaining(ends));
  expect(seen).toEqual(sent);
});
