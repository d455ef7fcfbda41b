/*
 * Joins the stored session, the sign-in under way and what the service says of the person into one
 * account state. Tokens from a finished trip go through `keep`, which asks whose they are and
 * saves a record. Changes end in `tell`, which reads session and trip afresh, remembers the result
 * in `known` and passes it on. Requests get their token from `access`, which renews it and looks
 * up a missing name first. `now`, `payer` and `place` do not wait, so they are only as recent as
 * the last reading.
 */
import type { AccountSpace, AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import { join } from 'node:path';
import { z } from 'zod';

import { type Access, AccountUnreachable } from './access.ts';
import type { Keychain } from './secrets/keychain.ts';
import { type AccountRecord, accountRecord, boundFields, boundOf, samePlace } from './session/accountRecord.ts';
import { openAccountSession } from './session/accountSession.ts';
import { createAccountStore } from './session/accountStore.ts';
import { type TripParts, createTrips } from './signIn/trips.ts';
import { accountPrincipal, payerPrincipal } from './wire/accountHosts.ts';
import { type TokenAnswer, readUserInfo, tellSeen, tokenAddress } from './wire/tokenCalls.ts';

export interface AccountParts extends Pick<TripParts, 'hosts' | 'openBrowser' | 'handBackFolder'> {
  /** The app's data folder. */
  folder: string;
  keychain: Keychain;
  /**
   * Called at every telling, also when the state equals the one before.
   */
  onChange: (state: AccountState) => void;
}

/**
 * A space without a usable id or kind counts as none, while the other fields fall back: `{
 * space_id: 's1', kind: 'team' }` gets the name '' and `vantora_workspace` false.
 */
const accountSpace = z.object({
  space_id: z.string().min(1),
  name: z.string().catch(''),
  kind: z.enum(['personal', 'team']),
  vantora_workspace: z.boolean().catch(false),
});
const spaceOf = (value: unknown): AccountSpace | null => accountSpace.safeParse(value).data ?? null;

/** The person's account with the maker. */
export function createAccount({ folder, handBackFolder, hosts, keychain, onChange, openBrowser }: AccountParts) {
  const { snipfoldApi, testName, zentrik, zentrikApi } = hosts;
  const store = createAccountStore({ file: join(folder, 'account.sealed'), keychain });
  // `tell` and `keep` can be passed on before they appear, but `known` and `bound` are set further
  // down, so neither callback may run while these parts are being created.
  const session = openAccountSession({ store, tokenAddress: tokenAddress(hosts), onTrouble: () => void tell() });
  const trips = createTrips({ hosts, openBrowser, handBackFolder, onChange: tell, keep });
  /** As last told, for whoever cannot wait. */
  let known: AccountState = { state: 'signed-out' };
  // Set by `signedIn` as a side effect of each reading that finds an account.
  let bound = boundOf({}, 0);
  /** The token for which the service has last said whose it is. */
  let namedBy: string | undefined;
  // The question under way, shared by calls that come at the same time.
  let identifying: Promise<void> | undefined;

  async function read(): Promise<AccountState> {
    if (testName) return { state: 'signed-in', id: testName, email: null, name: testName };
    const stored = await store.read();
    const account = await session.current();
    const trip = trips.current();
    const link = trip?.state === 'waiting' && trip.browserFailed && trip.login ? { link: trip.login } : {};
    // A stored account wins over a trip: somebody who signs in again stays `signed-in` and at most
    // gets the link.
    if (account) return { ...signedIn(account), ...link };
    if (!trip) return { state: 'unreadable' in stored ? 'unreadable' : 'signed-out' };
    if (trip.state === 'exchanging') return { state: 'signing-in', finishing: true };
    // The trip's own reason, such as `access_denied`, replaces the general one because it is
    // spread last.
    if (trip.state === 'error') return { state: 'error', reason: 'error', ...trip.failure };
    return { state: 'signing-in', ...link };
  }

  function signedIn(account: AccountRecord): AccountState {
    const { email = null, name = null, principal_sub: id, username } = account;
    const ownerName = username || email;
    const { space } = (bound = boundOf(account, 0));
    const only = store.sessionOnly();
    // A missing date becomes NaN, which fails the comparison below just as 0 does, so the field is
    // left out.
    const registeredAt = Number(account.registered_at);
    return {
      state: 'signed-in',
      ...(id && { id }),
      email,
      name,
      ...(ownerName && { ownerName }),
      ...(space && { space }),
      ...(registeredAt > 0 && { registeredAt }),
      ...(account.staff && { staff: true }),
      ...(session.lastFailure()?.trouble && { offline: true }),
      ...(only && { sessionOnly: true, noKeyring: only.noKeyring }),
    };
  }

  async function tell(): Promise<AccountState> {
    // Set before the listener is called, so that `now` agrees with what it is handed.
    known = await read();
    onChange(known);
    return known;
  }

  async function keep(tokens: TokenAnswer, isWanted: () => boolean) {
    const token = String(tokens.access_token);
    // When the service does not say who it is, the sign-in is still saved, without a name;
    // `access` asks again later.
    const { sub, space, ...identity } = (await readUserInfo(hosts, token)) ?? {};
    const record = accountRecord.parse({
      ...tokens,
      ...identity,
      ...boundFields(spaceOf(space), false),
      client_id: hosts.clientId,
      token_url: tokenAddress(hosts),
      received_at: Date.now(),
      ...(sub && { principal_sub: sub }),
    });
    const saved = await session.save(record, isWanted);
    if (saved === 'saved') void tellSeen(hosts, token);
    return saved;
  }

  async function access(refused?: string, fresh = false): Promise<Access | undefined> {
    const addresses = { zentrik, zentrikApi, snipfoldApi };
    const named = (name?: string) => accountPrincipal(name, hosts);
    if (testName) return { token: 'test', owner: named(), named: named(), ...addresses };
    const live = await session.live(refused, fresh);
    if (live.unreachable) throw new AccountUnreachable('The sign-in could not be renewed.');
    if (!live.account) return undefined;
    // The last case is somebody of whom the service has answered for this very token without a
    // name; asking at each call would bring nothing new. A failed question leaves `namedBy` as it
    // was, so the next call tries again.
    const isNamed = live.account.username || live.account.email || namedBy === live.account.access_token;
    const account = isNamed ? live.account : await identify(live.account);
    const { access_token: token, email, username } = account;
    return { token, owner: named(username || email), named: named(email), ...addresses };
  }

  /** What the service says of the person may have changed, or was not to be had when they signed in. */
  async function readProfile(token: string): Promise<void> {
    // `gen` is taken before the question goes out and returned with the answer, so the space is
    // saved against the state that was asked about.
    const before = await session.boundSpace();
    const info = before && (await readUserInfo(hosts, token));
    if (!info) return;
    namedBy = token;
    await session.keepProfile(token, info);
    await session.keepBoundSpace(spaceOf(info.space), before.gen);
    await tell();
  }

  /** Nothing can be paid for somebody without a name. */
  async function identify(account: AccountRecord): Promise<AccountRecord> {
    // Cleared at the end, also after a failure, so that a later call can ask anew.
    await (identifying ??= readProfile(account.access_token).finally(() => (identifying = undefined)));
    // The profile went into the session, not into `account`, so the record has to be read again.
    return (await session.current()) ?? account;
  }

  return {
    hosts,
    access,
    tell,
    signIn: trips.begin,
    now: () => known,
    /** Before the app quits. */
    async settle(): Promise<void> {
      // Trips come first, because one that is just finishing can still save into the session.
      await trips.settle();
      await session.settled();
    },
    /** The workspace that the person is in, as last told. */
    place: () => bound,
    /** The person's own choice among their workspaces, or what takes its place. */
    async keepPlace(space: AccountSpace | null, local: boolean): Promise<void> {
      // `read` overwrites `bound`, so the old place is taken beforehand. Listeners hear of it only
      // if the place really differs.
      const [before, place] = [await session.boundSpace(), bound.space];
      if (!before) return;
      await session.keepBoundSpace(space, before.gen, local);
      await read();
      if (!samePlace(place, bound.space)) await tell();
    },

    cancelSignIn(): Promise<AccountState> {
      trips.cancel();
      return tell();
    },
    async signOut(): Promise<void> {
      // A trip left running could otherwise sign the person in again after the sign-out.
      trips.cancel();
      await session.signOut();
      await tell();
    },

    async refreshProfile(): Promise<void> {
      const token = testName ? undefined : (await access())?.token;
      // `access` may just have asked about an unnamed person; `namedBy` then equals the token and
      // the service is not asked twice.
      if (token && namedBy !== token) await readProfile(token);
    },

    /** The account that work is paid from, as the person knows it; also while they are offline. */
    payer(): string | null {
      if (known.state !== 'signed-in') return null;
      const { email, ownerName, space } = known;
      // Only a team is passed on by name; in a personal space the person alone is the payer.
      const team = space?.kind === 'team' ? space.name : undefined;
      return payerPrincipal(accountPrincipal(email ?? ownerName, hosts), team);
    },
  };
}

export type PersonsAccount = ReturnType<typeof createAccount>;
