/*
 * Runs the service once for all tests and talks to it over HTTP, as the desktop app would. signIn
 * goes through the login in the browser up to the code, and token trades a code or a refresh token
 * for new tokens. The tests share one house, so what one of them leaves behind is there for the
 * next.
 */
import { createHash } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from './house.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
beforeAll(async () => void (house = await openHouse()));
afterAll(() => house.close());

/**
 * PKCE allows no verifier shorter than 43 characters.
 */
const verifier = 'v'.repeat(43);
const redirect = 'https://site.example/api/auth/callback';

async function signIn() {
  // The login gets only the hash; the verifier itself is shown later, when the code is exchanged.
  const challenge = createHash('sha256').update(verifier).digest('base64url');
  const link = new URL('/api/auth/login', house.address);
  const asked = {
    client_id: 'desktop',
    redirect_uri: redirect,
    code_challenge: challenge,
    state: 's1',
    loopback_port: '9',
  };
  link.search = new URLSearchParams(asked).toString();

  // Redirects are not followed, since the test needs the address in the location header and
  // nothing listens for it here.
  const unconfirmed = await fetch(link, { redirect: 'manual' });
  const confirm = new URL(unconfirmed.headers.get('location') ?? '');
  expect(confirm.href).toMatch(/^http:\/\/127\.0\.0\.1:9\/confirm\?state=s1&proof=\d{1,16}\.[\w-]{43}$/);

  // The same link is used again, now with the proof from the first answer; the POST then chooses
  // the account.
  link.searchParams.set('loopback_proof', confirm.searchParams.get('proof') ?? '');
  const body = new URLSearchParams({ account: 'ada' });
  const chosen = await fetch(link, { method: 'POST', body, redirect: 'manual' });
  return new URL(chosen.headers.get('location') ?? '').searchParams.get('code') ?? '';
}

async function token(fields: Record<string, string>) {
  const body = new URLSearchParams({ client_id: 'desktop', redirect_uri: redirect, ...fields });
  const answer = await fetch(`${house.address}/v1/oauth/token`, { method: 'POST', body });
  return (await answer.json()) as Record<string, string>;
}

test('a code serves once and only its own verifier, a refresh token once', async () => {
  const exchange = async (code_verifier: string, code: string) =>
    token({ grant_type: 'authorization_code', code, code_verifier });
  expect(await exchange('w'.repeat(43), await signIn())).toEqual({ error: 'invalid_grant' });

  // A fresh code, so that the result does not depend on what the failed attempt did to the first
  // one.
  const code = await signIn();
  const first = await exchange(verifier, code);
  expect(await exchange(verifier, code)).toEqual({ error: 'invalid_grant' });

  const refresh = { grant_type: 'refresh_token', refresh_token: first.refresh_token ?? '' };
  const second = await token(refresh);
  expect(await token(refresh)).toEqual({ error: 'invalid_grant' });

  // Shows that the tokens from the refresh really work, and for the account that was chosen at
  // sign-in.
  const who = await fetch(`${house.address}/v1/oauth/userinfo`, {
    headers: { authorization: `Bearer ${second.access_token}` },
  });
  expect(await who.json()).toMatchObject({ email: 'ada@example.com' });
});

test('a dropped answer is no answer, and the next one comes whole', async () => {
  const order = async (how: string) =>
    fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify({ path: '/flags', how }) });
  const flags = async () => (await fetch(`${house.address}/flags?v=2`, { method: 'POST' })).json();

  // An order spoils one answer only: the first request after it fails, and the second gets the
  // flags.
  for (const how of ['drop', 'cut']) {
    await order(how);
    await expect(flags()).rejects.toThrow();
    expect(await flags()).toMatchObject({ flags: { 'desktop-script-tab': { enabled: true } } });
  }
});
