/*
 * These tests run the account end to end against a service that `openHouse` starts once for all of
 * them. `open` builds an account over the folder of the test and gathers the states told and the
 * links opened; `pressSignIn` then plays the person in the browser. A second `open` in the same
 * test acts as a restarted app, since it shares only the folder with the first. Posts to
 * `/dev/...` make the service expire, delay or refuse, so the tests can follow what the account
 * then does.
 */
import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import { mkdtemp, readFile, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';

import { openHouse } from '../../../dev/service/house.ts';
import { pressSignIn } from '../../../dev/service/pressSignIn.ts';
import { createAccount } from './account.ts';
import { keychainFor } from './secrets/keychain.ts';
import { signedInRequest } from './signedInRequest.ts';
import { handSignInBack } from './signIn/handBack.ts';
import { accountHosts } from './wire/accountHosts.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let folder: string;
beforeAll(async () => void (house = await openHouse()));
afterAll(() => house.close());
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vna-account-'));
  // Vitest runs a function returned from `beforeEach` after the test, so no stored sign-in reaches
  // the next one.
  return () => rm(folder, { recursive: true, force: true });
});

function open({ hasKeychain = true, hasBrowser = true } = {}) {
  const states: AccountState[] = [];
  const links: string[] = [];
  const env = { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_KEYCHAIN: '1' };
  const keychain = keychainFor({ folder, env });
  const account = createAccount({
    hosts: accountHosts(env)!,
    folder,
    handBackFolder: join(folder, 'back'),
    keychain: hasKeychain ? keychain : { ...keychain, isAvailable: async () => false },
    // The link is noted before the throw, so a test without a browser can still finish the sign-in
    // by hand.
    async openBrowser(link) {
      links.push(link);
      if (!hasBrowser) throw new Error('none');
    },
    onChange: (state) => states.push(state),
  });
  const call = signedInRequest({ access: account.access, timeoutMs: 5000, tag: 'test' });
  const userInfo = async () => (await call('GET', '/v1/oauth/userinfo')).response.status;
  return { account, states, links, userInfo };
}
const order = (wish: object) => fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(wish) });
/**
 * `signing-in` covers two phases; the flag splits them, so that a list of names shows their order.
 */
const names = (states: AccountState[]) =>
  states.map((state) => (state.state === 'signing-in' && state.finishing ? 'finishing' : state.state));

test('a sign-in comes back over the loopback, outlasts a restart, is renewed once and given back', async () => {
  const first = open();
  const { ended } = await first.account.signIn();
  expect(await pressSignIn(first.links[0]!, 'ada')).toContain("You're connected");
  // `signIn` resolves once the link is out, long before the person answers. `ended` is what waits
  // for the outcome.
  await ended;
  expect(names(first.states)).toEqual(['signing-in', 'finishing', 'signed-in']);
  expect(first.states.at(-1)).toMatchObject({ email: 'ada@example.com', space: { space_id: 'space-ada' } });

  const token = (await first.account.access())!.token;
  // No file may hold the token in plain text. `back` is left out because it is a folder, which
  // `readFile` cannot read.
  for (const name of (await readdir(folder)).filter((one) => one !== 'back'))
    expect(await readFile(join(folder, name), 'utf8')).not.toContain(token);

  const second = open();
  expect(await second.account.tell()).toMatchObject({ state: 'signed-in', name: 'Ada Holm' });
  await fetch(`${house.address}/dev/expire`, { method: 'POST' });
  // Three calls meet the expired token at the same moment. A renewal uses up the old sign-in, so
  // they have to share one for all to get 200.
  expect(await Promise.all([second.userInfo(), second.userInfo(), second.userInfo()])).toEqual([200, 200, 200]);

  // Read before the sign-out, since `access` gives nothing afterwards. It is then sent without the
  // account's help, to show that the service itself refuses it.
  const last = (await second.account.access())!.token;
  await second.account.signOut();
  await second.account.settle();
  const headers = { authorization: `Bearer ${last}` };
  expect((await fetch(`${house.address}/v1/oauth/userinfo`, { headers })).status).toBe(401);
  expect([await second.account.access(), names(second.states).at(-1)]).toEqual([undefined, 'signed-out']);
  expect(await open().account.tell()).toEqual({ state: 'signed-out' });
});

test('who the service could not name at the sign-in has a name when they first pay', async () => {
  const { account, links } = open();
  await account.signIn();
  // Refuses exactly one question. The sign-in spends it and is stored without a name, so the next
  // question gets an answer.
  await order({ path: '/v1/oauth/userinfo', how: 'refuse', status: 503, body: {}, times: 1 });
  await pressSignIn(links[0]!, 'ada');
  expect(account.payer()).toBeNull();
  // Without a name in the record, `access` asks the service again before it answers, and tells the
  // new state, which `now` shows in the next line.
  expect(await account.access()).toMatchObject({ owner: expect.stringContaining('ada') });
  expect(account.now()).toMatchObject({ name: 'Ada Holm', space: { space_id: 'space-ada' } });
});

test('a quit waits for the renewal under way, which has used up the old token', async () => {
  const { account, links } = open();
  await account.signIn();
  await pressSignIn(links[0]!, 'ada');
  const { token } = (await account.access())!;
  await order({ path: '/v1/oauth/token', how: 'delay', seconds: 0.3 });
  // Naming the current token as refused forces a renewal, which the order above holds for 0.3
  // seconds. It is not awaited here, so that `settle` meets it half done.
  const renewed = account.access(token);
  // Gives the renewal a turn of the event loop to start; otherwise `settle` might find nothing to
  // wait for.
  await setImmediate();
  await account.settle();
  // The new account knows only what is on disk, so equal tokens prove that the renewed one was
  // stored before `settle` resolved.
  expect((await open().account.access())!.token).toBe((await renewed)!.token);
});

test('a sign-in that the service takes back ends; one that it cannot renew just now does not', async () => {
  const { account, links, states, userInfo } = open();
  await account.signIn();
  await pressSignIn(links[0]!, 'ada');
  await fetch(`${house.address}/dev/expire`, { method: 'POST' });
  // A 503 says nothing about the sign-in itself: the call fails, but the person stays signed in.
  await order({ path: '/v1/oauth/token', how: 'refuse', status: 503, body: {}, times: 1 });
  await expect(userInfo()).rejects.toThrow('can’t be reached');
  expect(names(states).at(-1)).toBe('signed-in');

  // `tell` first, so that the list begins with `signed-in` and the change after the reset can be
  // seen.
  const other = open();
  await other.account.tell();
  await fetch(`${house.address}/dev/reset`, { method: 'POST' });
  await expect(other.userInfo()).rejects.toThrow('signed out');
  expect(names(other.states)).toEqual(['signed-in', 'signed-out']);
});

test('where nothing opens or stores, the person gets the link, and the sign-in lasts as long as the app runs', async () => {
  const { account, links, states } = open({ hasKeychain: false, hasBrowser: false });
  await account.signIn();
  expect(states.at(-1)).toEqual({ state: 'signing-in', link: links[0] });
  await pressSignIn(links[0]!, 'ada');
  expect(states.at(-1)).toMatchObject({ state: 'signed-in', sessionOnly: true, noKeyring: true });
  expect(await readdir(folder)).not.toContain('account.sealed');
});

test('only the answer to the running sign-in counts, by whichever way it comes', async () => {
  const { account, links, states } = open();
  const asked = await account.signIn();
  const link = new URL(links[0]!);
  const port = link.searchParams.get('loopback_port');
  const state = link.searchParams.get('state')!;
  const back = `client_id=vantora-desktop&redirect_uri=${encodeURIComponent(`${house.address}/api/auth/callback`)}`;
  const loopback = `http://127.0.0.1:${port}`;
  // An answer with an old `state` gets the failure page but must leave the running sign-in alone,
  // as must the two requests after it.
  expect(await (await fetch(`${loopback}/callback?error=access_denied&state=old`)).text()).toContain(
    "Couldn't connect",
  );
  expect((await fetch(`${loopback}/confirm?state=old&proof=1.${'a'.repeat(43)}`)).status).toBe(404);
  // Here `state` is right and only the method is wrong.
  expect((await fetch(`${loopback}/callback?state=${state}`, { method: 'POST' })).status).toBe(404);
  expect(names(states)).toEqual(['signing-in']);

  const denied = `vantora://callback?error=access_denied&state=${encodeURIComponent(state)}&${back}`;
  // True means that a running app took the link. The refusal arrives by the app's own link this
  // time, not over the loopback, and counts because its `state` matches.
  expect(await handSignInBack(join(folder, 'back'), denied)).toBe(true);
  await expect(asked.ended).rejects.toThrow();
  expect(states.at(-1)).toEqual({ state: 'error', reason: 'access_denied' });
});

test('a link that comes after the quit is nobody’s, so it starts the app', async () => {
  const { account, links } = open();
  await account.signIn();
  // Settling ends the open sign-in, so nobody listens in the folder any more and the link is not
  // taken.
  await account.settle();
  const state = new URL(links[0]!).searchParams.get('state')!;
  expect(await handSignInBack(join(folder, 'back'), `vantora://callback?state=${state}`)).toBe(false);
});
