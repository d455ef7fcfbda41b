/*
 * Checks the sign-in's wire rules with small tables: which hosts the settings give, what the login
 * link carries, when a proof is accepted, how a returning link is read, and how token answers and
 * network errors are put into words. The tests share `site`, `hosts` and `asked`, so the links
 * built and the links expected name the same client and redirect address.
 */
import { expect, test } from 'vitest';

import { callbackOutcome } from '../signIn/callbackOutcome.ts';
import { type AccountHosts, accountHosts, accountPrincipal } from './accountHosts.ts';
import { networkCode } from './networkCode.ts';
import { loginUrl, vouchFor } from './signInLink.ts';
import { refusalCode, tokenOutcome } from './tokenCalls.ts';

const site = 'https://site.test';
/**
 * The slash at the end is deliberate: `accountHosts` strips it, and later expectations compare
 * with `site` without one.
 */
const hosts: AccountHosts = accountHosts({ VANTORA_SIGNIN_SITE: `${site}/` })!;
const asked = { intent: 'signin', verifier: 'v'.repeat(43), state: 's', port: undefined, chooseAccount: false };

test('a copy without a site works alone; settings of single services win over the site’s own', () => {
  // A blank setting is trimmed to nothing and the lookup falls through to the channel's own site,
  // so this holds only where the channel names none.
  expect(accountHosts({ VANTORA_SIGNIN_SITE: ' ' })).toBeUndefined();
  const env = { VANTORA_SIGNIN_SITE: site, VANTORA_ZENTRIK_API: 'https://api.test' };
  expect(accountHosts(env)).toMatchObject({ zentrik: site, zentrikApi: 'https://api.test', testName: null });
  // `VANTORA_ZENTRIK_API` is still set here and loses to the setting for all. That one covers
  // three hosts and leaves `api` at the site.
  const all = accountHosts({ ...env, VANTORA_SIGNIN_ZENTRIK: 'https://all.test' });
  expect(all).toMatchObject({ zentrikApi: 'https://all.test', snipfoldApi: 'https://all.test', api: site });
  expect(accountPrincipal('ada', hosts)).toBe('ada on https://site.test');
  expect(accountPrincipal(null, { site, testName: 'eve' })).toBe('test:eve');
});

// 64 characters is the longest hint that passes, and an underscore isn't allowed. A hint that
// doesn't fit is left out of the link; it doesn't make `loginUrl` fail.
test.each([
  { workspace: 'a-1'.padEnd(64, 'x'), sent: true },
  { workspace: 'x'.repeat(65), sent: false },
  { workspace: 'a_b', sent: false },
])('the link names a workspace of $workspace.length characters: $sent', ({ sent, workspace }) => {
  const query = new URL(loginUrl(hosts, { ...asked, workspace })).searchParams;
  expect([query.has('workspace_hint'), query.has('loopback_port'), query.get('intent')]).toEqual([
    sent,
    false,
    'signin-v2',
  ]);
});

// A proof is 1 to 16 digits, a dot and exactly 43 characters, so 42, 44 and 17 digits each miss by
// one. The last row has a well-formed proof but another trip's state.
test.each([
  { proof: `1.${'a'.repeat(43)}`, vouched: true },
  { proof: `1.${'a'.repeat(42)}`, vouched: false },
  { proof: `1.${'a'.repeat(44)}`, vouched: false },
  { proof: `${'1'.repeat(17)}.${'a'.repeat(43)}`, vouched: false },
  { proof: `1.${'a'.repeat(43)}`, state: 'other', vouched: false },
])('the app vouches for $proof of "$state": $vouched', ({ proof, state = 's', vouched }) => {
  const trip = { login: loginUrl(hosts, { ...asked, port: 9 }), oauthState: 's' };
  const link = vouchFor(trip, new URLSearchParams({ state, proof }));
  // `vouchFor` gives null when it declines, and `&&` hands that null on to the comparison.
  expect(link && new URL(link).searchParams.get('loopback_proof')).toBe(vouched ? proof : null);
});

/**
 * The client and redirect address that a link with a code must repeat. Below, a code without them
 * is an `invalid_transaction`, while an error is accepted without them.
 */
const ours = `client_id=vantora-desktop&redirect_uri=${encodeURIComponent(`${site}/api/auth/callback`)}`;
const anon = '0b0e7a52-6c1f-4f5e-9a57-3f1f0c9d2b11';
// A wrong state, path or scheme means the link is ignored, not that the trip fails: the row with
// `state=old` carries an error and still doesn't end the sign-in. An `anon` in capitals is
// dropped, but its code still counts.
test.each([
  { link: `vantora://callback?state=s&code=c&anon=${anon}&${ours}`, outcome: { code: 'c', webAnonId: anon } },
  {
    link: `vantora://callback?state=s&code=c&anon=${anon.toUpperCase()}&${ours}`,
    outcome: { code: 'c', webAnonId: null },
  },
  { link: 'vantora://callback?state=s&error=access_denied', outcome: { reason: 'access_denied' } },
  { link: 'vantora://callback?state=s&error=no%20way', outcome: { reason: 'provider_error' } },
  { link: 'vantora://callback?state=s&code=c', outcome: { reason: 'invalid_transaction' } },
  { link: `vantora://callback?state=s&${ours}`, outcome: { reason: 'unreadable' } },
  { link: 'vantora://callback?state=old&error=access_denied', outcome: { ignore: true } },
  { link: `vantora://callback/more?state=s&code=c&${ours}`, outcome: { ignore: true } },
  { link: `https://callback?state=s&code=c&${ours}`, outcome: { ignore: true } },
])('$link means $outcome', ({ link, outcome }) => {
  expect(callbackOutcome(link, { hosts, scheme: 'vantora', state: 's' })).toEqual(outcome);
});

test.each([
  { status: 200, answer: { access_token: ' t ' }, outcome: { tokens: { access_token: 't' } } },
  { status: 200, answer: { access_token: '  ' }, outcome: { reason: 'token_failed' }, code: 'no_token' },
  { status: 400, answer: { error: 'invalid_grant' }, outcome: { reason: 'expired_code' } },
  { status: 400, answer: { error: 'invalid_request' }, outcome: { reason: 'token_failed' }, code: 'invalid_request' },
  { status: 400, answer: { error: 'See https://x' }, outcome: { reason: 'token_failed' }, code: 'http_400' },
  { status: 502, answer: null, outcome: { reason: 'token_failed' }, code: 'http_502' },
])('a token service that answers $status $answer', ({ answer, code, outcome, status }) => {
  expect(tokenOutcome({ status, answer })).toEqual(outcome);
  // Rows without `code` check the outcome alone; `exchangeCode` asks for no refusal code in those
  // cases either.
  if (code) expect(refusalCode({ status, answer })).toBe(code);
});

test('the word of a network failure is found below those that wrap it', () => {
  const refused = Object.assign(new Error(), { code: 'ECONNREFUSED' });
  // The outer error and the `TypeError` have neither a code nor a listed name, so the search goes
  // down two causes to reach `ECONNREFUSED`.
  expect(networkCode(new Error('offline', { cause: new TypeError('failed', { cause: refused }) }))).toBe(
    'ECONNREFUSED',
  );
  // A `DOMException` has a numeric `code`, which the string check passes over, so its name
  // decides.
  expect(networkCode(new DOMException('', 'TimeoutError'))).toBe('TimeoutError');
  expect(networkCode(new SyntaxError())).toBeNull();
});
