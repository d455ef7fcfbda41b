/*
 * Checks two reporters without a network or a real clock: the one that follows sign-in states, and
 * the probe that tells when a host cannot be reached.
 */
import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import { expect, test } from 'vitest';

import { createWebHostProbe } from '../webHostProbe.ts';
import { trackSignInEvents } from './signInEvents.ts';

const inside: AccountState = { state: 'signed-in', email: null, name: null };

// Each state comes with the second at which it is heard, and a number after a report's name is its
// waited_s. In the first case the callback is heard at 5 after a start at 1, hence 4.
test.each<{ why: string; states: [seconds: number, AccountState][]; told: string[] }>([
  {
    why: 'a sign-in that ends well',
    states: [
      [0, { state: 'signed-out' }],
      [1, { state: 'signing-in' }],
      [5, { state: 'signing-in', finishing: true }],
      [6, inside],
      [9, { state: 'signed-out' }],
    ],
    told: ['signin_started', 'signin_callback_heard 4', 'signin_succeeded', 'signed_out'],
  },
  {
    why: 'no browser, told once, and given up',
    states: [
      [0, { state: 'signing-in' }],
      [1, { state: 'signing-in', link: 'a' }],
      [2, { state: 'signing-in', link: 'a' }],
      [3.6, { state: 'signed-out' }],
    ],
    told: ['signin_started', 'signin_browser_failed', 'signin_cancelled 4'],
  },
  { why: 'somebody is signed in at the launch', states: [[0, inside]], told: [] },
])('the reports tell of $why', ({ states, told }) => {
  const seen: string[] = [];
  let at = 0;
  const hear = trackSignInEvents(
    (name, { waited_s } = {}) => seen.push([name.replace('desktop_', ''), waited_s].filter(Boolean).join(' ')),
    () => at * 1000,
  );
  // The clock is moved before the state is heard, since the tracker reads the time during the
  // call.
  for (const [seconds, state] of states) {
    at = seconds;
    hear(state);
  }
  expect(seen).toEqual(told);
});

test('each of the product’s hosts is asked once, and the first that is out of reach is told', async () => {
  const [asked, told] = [[] as string[], [] as unknown[]];
  // Shared with ask below, so changing it later changes how the next request fails.
  let code = 'EPROTO';
  const { probe, reportFailure } = createWebHostProbe({
    addresses: ['https://a.test', 'https://b.test', 'https://c.test'],
    async ask(address) {
      asked.push(String(address));
      throw Object.assign(new Error(), { code });
    },
    report: (_name, fields) => told.push(fields),
  });
  for (const address of ['https://a.test/x', 'https://a.test/y', 'http://b.test', 'https://other.test'])
    await probe(address);
  // The second a.test address adds no request, and neither does plain http or a host off the list.
  // EPROTO is not told as out of reach.
  expect([asked, told]).toEqual([['https://a.test/'], []]);
  code = 'ENOTFOUND';
  await probe('https://b.test/x');
  reportFailure('https://c.test', Object.assign(new Error(), { code }));
  await probe('https://c.test');
  // Only a.test and b.test were asked. The failure reported for c.test counts as its one check,
  // and it is not told because b.test already was.
  expect([asked.length, told]).toEqual([2, [{ schema_version: 1, host: 'b.test', code }]]);
});
