import type { AccountSpace } from '@vantora/studio-contracts/account/accountState.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

import { networkCode, networkTrouble } from '../wire/networkCode.ts';
import { type Answered, refreshTokens, refusalCode, revokeToken } from '../wire/tokenCalls.ts';
import {
  type AccountRecord,
  type BoundSpace,
  boundFields,
  boundOf,
  expiryOf,
  keepsBinding,
  samePlace,
} from './accountRecord.ts';
import type { AccountStore } from './accountStore.ts';

export interface SessionParts {
  store: AccountStore;
  /** In full. A record of another one belongs to another service. */
  tokenAddress: string;
  /** The service has taken the sign-in back for good, or cannot be reached, or can again. */
  onTrouble: () => void;
  refresh?: typeof refreshTokens;
  revoke?: typeof revokeToken;
  now?: () => Epoch;
}

const pauseMs = 30_000;
/** So long before its end a token is renewed, as a call may take a while to leave. */
const aheadMs = 60_000;

export interface RenewalFailure {
  code: string;
  host: string;
  trouble?: ReturnType<typeof networkTrouble>;
}

/**
 * Owns the sign-in while the app runs. Counters, no locks, decide which answer counts: one that comes after a newer
 * sign-in is dropped, and the tokens in it are given back.
 */
export function openAccountSession({
  store,
  tokenAddress,
  onTrouble,
  refresh = refreshTokens,
  revoke: sendRevocation = revokeToken,
  now = Date.now,
}: SessionParts) {
  const { host } = new URL(tokenAddress);
  let saves = 0;
  let binds = 0;
  let bound: BoundSpace | undefined;
  let line = Promise.resolve();
  let renewing: Promise<AccountRecord | null> | undefined;
  let nextRenewalAt: Epoch = 0;
  let lastFailure: RenewalFailure | undefined;
  let refusedToken: string | undefined;
  const revocations = new Set<Promise<void>>();

  /** One writer at a time. */
  function inLine<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = line.then(work);
    line = result.then(
      () => undefined,
      () => undefined,
    );
    return result;
  }

  const isOurs = ({ token_url }: AccountRecord) => token_url === tokenAddress;

  /** Nobody waits for it but the quit. */
  function revoke(record: AccountRecord): void {
    const { access_token: access, client_id: client, refresh_token } = record;
    if (!isOurs(record) || !client) return;
    const refreshToken = refresh_token?.trim();
    const sent = refreshToken
      ? sendRevocation(tokenAddress, client, refreshToken, 'refresh_token')
      : sendRevocation(tokenAddress, client, access, 'access_token');
    revocations.add(sent);
    void sent.finally(() => revocations.delete(sent));
  }

  async function current(): Promise<AccountRecord | null> {
    const stored = await store.read();
    return 'account' in stored && stored.account && isOurs(stored.account) ? stored.account : null;
  }

  function waitWith(failure: RenewalFailure) {
    lastFailure = failure;
    nextRenewalAt = now() + pauseMs;
    onTrouble();
  }

  async function drop(code: string): Promise<null> {
    saves++;
    binds++;
    await inLine(store.clear);
    lastFailure = undefined;
    console.warn('[account] signed out by the service:', code);
    onTrouble();
    return null;
  }

  /** Nothing: a newer sign-in, or none, has taken the place of this one. */
  async function renew(record: AccountRecord): Promise<AccountRecord | null> {
    const mine = saves;
    let answered: Answered;
    try {
      answered = await refresh(tokenAddress, record.client_id ?? '', record.refresh_token ?? '');
    } catch (failure) {
      if (mine !== saves) return null;
      const code = networkCode(failure);
      console.warn('[account] renewal unavailable:', (failure as Error).name);
      waitWith({ code: code ?? 'other', host, trouble: networkTrouble(code) });
      return record;
    }
    const { answer, status } = answered;
    const given = (name: string) => (typeof answer?.[name] === 'string' ? answer[name].trim() : '');
    const isOk = status >= 200 && status < 300;
    const [access, next] = isOk ? [given('access_token'), given('refresh_token')] : ['', ''];
    if (!access && !next) {
      if (mine !== saves) return null;
      const isFinal = status >= 400 && status < 500 && status !== 408 && status !== 429;
      if (isFinal && (answer?.error === 'invalid_grant' || record.access_token === refusedToken))
        return drop(refusalCode(answered));
      console.warn('[account] renewal failed:', status);
      waitWith({ code: refusalCode(answered), host });
      return record;
    }

    const renewed: AccountRecord = { ...record, ...(next && { refresh_token: next }) };
    if (access)
      Object.assign(renewed, { access_token: access, expires_in: Number(answer!.expires_in), received_at: now() });
    const saved = await inLine(() => store.save(renewed, () => mine === saves));
    if (saved === 'dropped') {
      revoke(renewed);
      return null;
    }
    if (mine !== saves) return null;
    if (access && expiryOf(renewed) > now()) {
      const hadTrouble = lastFailure !== undefined;
      lastFailure = undefined;
      if (hadTrouble) onTrouble();
    } else waitWith({ code: access ? 'bad_expiry' : 'no_token', host });
    return renewed;
  }

  /** However many ask, the token is renewed once. */
  function renewOnce(record: AccountRecord): Promise<AccountRecord | null> {
    return (renewing ??= renew(record).finally(() => (renewing = undefined)));
  }

  return {
    current,
    /** Nothing is half done: a renewal whose answer is lost has used up the only token there was. */
    async settled(): Promise<void> {
      await renewing;
      await line;
      await Promise.all(revocations);
    },
    lastFailure: () => lastFailure,

    /**
     * The sign-in with a token that should serve. `refused`: the one that a service has just turned down. `unreachable`: it
     * could not be renewed, and nobody is signed out for that. `fresh`: the token has its whole time before it.
     */
    async live(refused?: string, fresh = false): Promise<{ account: AccountRecord | null; unreachable?: boolean }> {
      const record = await current();
      if (!record) return { account: null };
      const isRefused = refused !== undefined && record.access_token === refused;
      if (isRefused) refusedToken = refused;
      if (isRefused && !record.refresh_token) return { account: await drop('no_refresh_token') };
      const endsAt = expiryOf(record);
      const isDue = isRefused || fresh || (endsAt > 0 && endsAt - aheadMs < now());
      if (!isDue || !record.refresh_token) return { account: record };
      if (!renewing && now() < nextRenewalAt) return { account: record, unreachable: isRefused };
      const account = await renewOnce(record);
      return { account: account ?? (await current()), unreachable: isRefused && account?.access_token === refused };
    },

    /** A new sign-in takes the place of the one before. Whatever is not kept is given back to the service. */
    async save(record: AccountRecord, isWanted: () => boolean = () => true): Promise<'saved' | 'dropped'> {
      const mine = isWanted() ? ++saves : -1;
      const answer = await inLine(async () => {
        if (mine !== saves || !isWanted()) return 'dropped';
        return store.save(record, () => mine === saves && isWanted());
      });
      if (answer === 'dropped' || mine !== saves) {
        revoke(record);
        return 'dropped';
      }
      nextRenewalAt = 0;
      lastFailure = refusedToken = undefined;
      bound = boundOf(record, ++binds);
      return 'saved';
    },

    async signOut(): Promise<void> {
      const record = await current();
      saves++;
      binds++;
      await inLine(store.clear);
      if (record) revoke(record);
    },

    /** Fills in who it is, where that was not known when the person signed in. */
    async keepProfile(
      token: string,
      {
        email,
        name,
        username,
      }: { email?: string | undefined; name?: string | undefined; username?: string | undefined },
      save = saves,
    ): Promise<void> {
      await inLine(async () => {
        const record = save === saves ? await current() : null;
        if (!record || record.email || record.access_token !== token) return;
        const fields = { email, name: record.name || name, username: record.username || username };
        await store.keepIdentity(token, fields, () => save === saves);
      });
    },

    /** Which workspace the sign-in is tied to. `gen`: as of when the answer was asked for. */
    async keepBoundSpace(space: AccountSpace | null, gen: number, local = false): Promise<void> {
      if (gen !== binds) return;
      let mine = gen;
      if (bound && (space || !bound.local)) {
        if (!samePlace(space, bound.space) || local !== bound.local) mine = ++binds;
        bound = { gen: mine, space, local };
      }
      await inLine(async () => {
        const record = mine === binds ? await current() : null;
        if (!record || !keepsBinding(space, record)) return;
        await store.keepIdentity(record.access_token, boundFields(space, local), () => mine === binds);
      });
    },

    /** Once the workspace of the sign-in is known; nothing while nobody is signed in. */
    async boundSpace(): Promise<BoundSpace | undefined> {
      await line;
      const record = await current();
      if (!record) return undefined;
      if (bound?.gen !== binds) bound = boundOf(record, binds);
      return bound;
    },
  };
}
