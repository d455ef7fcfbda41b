/*
 * Signs a person in to Twitch with the device code flow and keeps the tokens usable afterwards.
 * Connecting asks for a code, shows it and polls in the background until it is entered, refused or
 * expired; the tokens are then stored, and each request for an access token renews or validates
 * them when due. The view, the tokens and the current flow are shared by all of this. Starting or
 * ending a sign-in aborts the flow before it, and work that was waiting checks its signal before
 * it changes the view. Stored tokens are loaded before any view or token is answered.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { TwitchView } from '@vantora/studio-contracts/streams/streamStatus.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { request } from '@vantora/system/http/request.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { setTimeout as wait } from 'node:timers/promises';
import type { ChatCredentials } from '../chat/joinChat.ts';
import type { SecretFile } from '@vantora/account/secrets/secretFile.ts';
import type { TwitchSite } from './twitchSite.ts';
import { readTokens, tokensFrom, type TwitchTokens } from './twitchTokens.ts';

/** Reads chat as the account. Whose clips are listed needs no scope. */
const scopes = 'chat:read';
/**
 * Serves as the first pause when Twitch names none, and as the step by which the pause grows.
 */
const usualPauseSeconds = 5;
/** How long before its end a token is renewed. */
const marginMs = 5 * 60_000;
/** Twitch wants to be asked this often whether a token still holds. */
const validatedMs = 60 * 60_000;
/** Then the token that renews has run out as well. */
const refreshableMs = 30 * 24 * 60 * 60_000;
const requestMs = 15_000;

const words = {
  failed: 'Signing in with Twitch didn’t work. Check your connection, then try again.',
  expired: 'The code wasn’t entered in time. Sign in with Twitch again to get a new one.',
  refused: 'Twitch didn’t let Vantora in. Sign in with Twitch again if you want to.',
  ended: 'Twitch has ended this sign-in. Sign in with Twitch again.',
  noClient: 'Signing in with Twitch isn’t set up in this version of Vantora. Chat is read without it.',
};

interface SignInParts {
  site: Pick<TwitchSite, 'clientId' | 'identity' | 'isActivation'>;
  secrets: SecretFile;
  /** Opens a page in the person's browser. */
  open: (address: string) => Promise<unknown>;
  onChange: (view: TwitchView) => void;
  now?: () => Epoch;
  /**
   * Has to reject when the signal aborts: that is what ends a poll in the middle of its pause.
   */
  sleep?: (ms: number, signal: AbortSignal) => Promise<unknown>;
}

interface Answer {
  ok: boolean;
  status: number;
  body: Record<string, unknown>;
}

const later = (ms: number, signal: AbortSignal) => wait(ms, undefined, { signal });

/** The person's Twitch account: by a code that they enter on Twitch's page, renewed for as long as Twitch allows. */
export function createTwitchSignIn(parts: SignInParts) {
  const { now = Date.now, onChange, open, secrets, site, sleep = later } = parts;
  const off = { state: 'off' as const, configured: site.clientId !== '' } satisfies TwitchView;
  let view: TwitchView = off;
  let tokens: TwitchTokens | null = null;
  let validatedAt = now();
  // Kept after it settles, so the secret file is read once however many calls wait for it.
  let loading: Promise<void> | undefined;
  // Set only while a renewal runs; callers who come meanwhile wait for the same promise.
  let renewing: Promise<string | null> | undefined;
  /** The flow that counts; each new one, and each end, replaces it. */
  let flow = new AbortController();

  const load = () =>
    (loading ??= readTokens(secrets).then((stored) => {
      if (!stored || view.state !== 'off') return;
      tokens = stored;
      show({ state: 'connected', login: stored.login });
    }));

  function show(next: TwitchView): TwitchView {
    view = next;
    onChange(view);
    return view;
  }

  /** Ends whatever goes on. Answers the signal of what comes next. */
  function begin(): AbortSignal {
    flow.abort();
    flow = new AbortController();
    return flow.signal;
  }

  // Replaces the tokens in memory first, then in the file; null clears both. A failed write is
  // noted and does not reject, so callers carry on with what is in memory.
  async function keep(next: TwitchTokens | null): Promise<void> {
    tokens = next;
    // The old one is spent: what cannot be stored still has to serve until the app ends.
    await secrets.write(next && JSON.stringify(next)).catch((failure: unknown) => noteError(failure, 'twitchAuth'));
  }

  // Rejects only when the request itself fails. A refusal by Twitch comes back with ok false, and
  // a body that is not JSON, or is null, becomes an empty object, so its fields can be read
  // without a check.
  async function post(path: string, fields: Record<string, string>, signal?: AbortSignal): Promise<Answer> {
    const answer = await request(site.identity + path, {
      method: 'POST',
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      body: String(new URLSearchParams({ client_id: site.clientId, ...fields })),
      timeoutMs: requestMs,
      ...(signal && { signal }),
    });
    const body = (await answer.json().catch(() => ({}))) as Answer['body'] | null;
    return { ok: answer.ok, status: answer.status, body: body ?? {} };
  }

  /** Whose token it is; "refused" when it holds no longer, nothing when Twitch could not be asked. */
  async function validate(token: string): Promise<{ login: string } | 'refused' | undefined> {
    try {
      const headers = { authorization: `OAuth ${token}` };
      const answer = await request(`${site.identity}validate`, { headers, timeoutMs: requestMs });
      const { login } = (await answer.json().catch(() => ({}))) as { login?: unknown };
      if (answer.status === 401) return 'refused';
      return answer.ok && typeof login === 'string' && login ? { login } : undefined;
    } catch (failure) {
      noteError(failure, 'twitchAuth');
      return undefined;
    }
  }

  // Asks until the code is entered, refused or expired, and shows the outcome itself. An aborted
  // flow leaves by throwing, so it cannot overwrite the view of whatever replaced it.
  async function poll(device: { code: string; pauseSeconds: number; endsAt: Epoch }, signal: AbortSignal) {
    let { pauseSeconds } = device;
    for (;;) {
      await sleep(pauseSeconds * 1000, signal);
      if (now() >= device.endsAt) return show({ state: 'failed', message: words.expired });
      const fields = {
        grant_type: 'urn:ietf:params:oauth:grant-type:device_code',
        device_code: device.code,
        scopes,
      };
      // A failed request counts as no answer yet: nothing below matches it and the loop asks
      // again. An abort is swallowed here as well, which is why the signal is checked right after.
      const answer = await post('token', fields, signal).catch(() => undefined);
      signal.throwIfAborted();
      if (answer?.ok) {
        const owner = await validate(String(answer.body.access_token));
        signal.throwIfAborted();
        // The token answer does not say whose it is, so the login comes from validating it.
        // Without a login or a complete set of tokens, the sign-in fails.
        const granted = owner && owner !== 'refused' && tokensFrom(answer.body, owner.login, now());
        if (!granted) return show({ state: 'failed', message: words.failed });
        validatedAt = now();
        await keep(granted);
        // A cancel may have come while the tokens were being written; then "connected" must not be
        // shown.
        signal.throwIfAborted();
        return show({ state: 'connected', login: granted.login });
      }
      // Twitch says it in "message", the standard in "error".
      const said = `${String(answer?.body.error)} ${String(answer?.body.message)}`;
      // The longer pause stays for all later rounds: 5 seconds become 10, then 15 if Twitch says
      // it again. An answer that matches none of these just leads to the next round.
      if (/slow_down/.test(said)) pauseSeconds += usualPauseSeconds;
      else if (/access_denied/.test(said)) return show({ state: 'failed', message: words.refused });
      else if (/expired|invalid device code/i.test(said)) return show({ state: 'failed', message: words.expired });
    }
  }

  // For a sign-in that cannot be renewed: drops the tokens and tells the person why. Its null goes
  // straight back to whoever asked for a token.
  async function endSignIn(message: string): Promise<null> {
    begin();
    await keep(null);
    show({ state: 'failed', message });
    return null;
  }

  async function renew(): Promise<string | null> {
    if (!tokens || view.state !== 'connected') return null;
    // Taken before the request, so that a disconnect during it is noticed and the renewed tokens
    // are not put back.
    const { signal } = flow;
    const { login, refreshedAt, refreshToken } = tokens;
    if (now() - refreshedAt > refreshableMs) return endSignIn(words.ended);
    const answer = await post('token', { grant_type: 'refresh_token', refresh_token: refreshToken }).catch(
      (failure: unknown) => noteError(failure, 'twitchAuth'),
    );
    if (!answer || signal.aborted) return null;
    // A 503 or 429 says nothing about the token, so it is kept for the next attempt. Another
    // refusal, such as a 400, ends the sign-in.
    if (!answer.ok) return answer.status >= 500 || answer.status === 429 ? null : endSignIn(words.ended);
    const renewed = tokensFrom(answer.body, login, now());
    if (!renewed) return endSignIn(words.ended);
    validatedAt = now();
    await keep(renewed);
    return renewed.accessToken;
  }

  /** Each token that renews serves once: all who ask at a time share one. */
  const renewOnce = () => (renewing ??= renew().finally(() => (renewing = undefined)));

  // Gives a token fit for use now, or null when not connected or when renewing failed.
  async function accessToken(): Promise<string | null> {
    await load();
    if (!tokens || view.state !== 'connected') return null;
    // A token with four minutes left is renewed, one with six is not. While a renewal runs
    // everyone joins it, since the token in memory is about to be replaced.
    if (renewing || tokens.expiresAt - now() < marginMs) return renewOnce();
    // Within 55 minutes of the last check the token is handed out without asking Twitch.
    if (now() - validatedAt < validatedMs - marginMs) return tokens.accessToken;
    const { accessToken: token } = tokens;
    const owner = await validate(token);
    if (owner === 'refused') return renewOnce();
    // When Twitch could not be asked, the token is still handed out, but the time stays as it was,
    // so the next call tries to validate again.
    if (owner) validatedAt = now();
    return token;
  }

  return {
    accessToken,

    async status(): Promise<TwitchView> {
      await load();
      return view;
    },

    async connect(): Promise<TwitchView> {
      await load();
      if (!site.clientId) throw new Refusal(words.noClient);
      // A code already on show is kept; asking again would replace the one the person may be
      // typing.
      if (view.state === 'connected' || view.state === 'code') return view;
      const signal = begin();
      // Tokens can be left over from a flow that was cancelled while it stored them.
      if (tokens) await keep(null);
      const answer = await post('device', { scopes }, signal).catch((failure: unknown) => {
        if (!signal.aborted) noteError(failure, 'twitchAuth');
      });
      // Something newer has taken over while the code was being asked for, so its view is the
      // answer.
      if (signal.aborted) return view;
      const { device_code: code, expires_in: lasts, interval, user_code: userCode } = answer?.body ?? {};
      const page = answer?.body.verification_uri;
      const isWhole = typeof code === 'string' && code && typeof userCode === 'string' && userCode;
      // The page is about to be opened in the person's browser, so anything but the activation
      // page ends the attempt, even with a complete code.
      if (!answer?.ok || !isWhole || !site.isActivation(page)) {
        // A request that failed outright was noted above already.
        if (answer) noteError(new Error(`Twitch refused a device code (${answer.status})`), 'twitchAuth');
        return show({ state: 'failed', message: words.failed });
      }
      show({ state: 'code', userCode, verificationUri: page });
      open(page).catch((failure: unknown) => noteError(failure, 'twitchAuth'));
      const pauseSeconds = Number(interval) > 0 ? Number(interval) : usualPauseSeconds;
      // Not awaited: the caller gets the code at once, and the outcome arrives through onChange.
      // With an expires_in of 1800, polling ends half an hour from now.
      poll({ code, pauseSeconds, endsAt: now() + Number(lasts) * 1000 }, signal).catch((failure: unknown) => {
        if (!signal.aborted) noteError(failure, 'twitchAuth');
      });
      return view;
    },

    async cancel(): Promise<TwitchView> {
      await load();
      // Cancelling is for a sign-in under way; an account that is connected stays so.
      if (view.state === 'connected') return view;
      begin(); // also while a code is only being asked for
      // Also clears a failure message, but reports no change when the view was off already.
      return view.state === 'off' ? view : show(off);
    },

    async disconnect(): Promise<TwitchView> {
      await load();
      begin();
      // Read before the tokens are cleared, because revoking needs it. Revoking is not awaited, so
      // the person is signed out here even when Twitch cannot be reached.
      const token = tokens?.accessToken;
      await keep(null);
      if (token) post('revoke', { token }).catch((failure: unknown) => noteError(failure, 'twitchAuth'));
      return show(off);
    },

    async chatCredentials(): Promise<ChatCredentials | null> {
      const token = await accessToken();
      // The tokens are looked at again because a disconnect may have cleared them while the access
      // token was awaited.
      return token && tokens ? { login: tokens.login, token } : null;
    },

    /** At the quit. */
    stop: () => flow.abort(),
  };
}
