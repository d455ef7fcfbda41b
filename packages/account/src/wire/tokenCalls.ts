/*
 * Makes the HTTP calls of an account: trades a sign-in code for tokens, renews and revokes them,
 * and asks whose they are. Form calls go through `post`, which reduces the answer to a status and
 * a record or null, so that `tokenOutcome` and `refusalCode` can judge plain data. Failures end
 * differently: `refreshTokens` passes them on, `exchangeCode` turns them into a reason, and the
 * remaining calls swallow them.
 */
import { readBody, request } from '@vantora/system/http/request.ts';
import { z } from 'zod';

import type { AccountHosts } from './accountHosts.ts';
import { networkCode } from './networkCode.ts';
import { redirectAddress } from './signInLink.ts';
import { SIGNIN_WIRE } from './signinWire.ts';

const callMs = 20_000;
const revokeMs = 5000;
const mostBytes = 1 << 20;

/** What the token service answered, kept as it was sent. */
export type TokenAnswer = Record<string, unknown>;
export interface Answered {
  status: number;
  answer: TokenAnswer | null;
}
type Refused = { reason: 'expired_code' | 'token_failed'; detail?: { code: string; host: string } };

/**
 * Anything that isn't a string becomes empty, so a missing, numeric or blank token counts as none.
 */
const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

/** A code that serves once becomes the person's tokens. */
export function tokenOutcome({ status, answer }: Answered): { tokens: TokenAnswer } | Pick<Refused, 'reason'> {
  // Both the status and the word must match; `invalid_grant` with a 401 is an ordinary
  // `token_failed`.
  if (status === 400 && answer?.error === 'invalid_grant') return { reason: 'expired_code' };
  const token = status === 200 && text(answer?.access_token);
  // The trimmed token comes after the spread so that it replaces the one sent; the other fields
  // stay as they were.
  return token ? { tokens: { ...answer, access_token: token } } : { reason: 'token_failed' };
}

/** A short word for a refused call; never a text of the service's own making. */
export function refusalCode({ status, answer }: Answered): string {
  const { error } = answer ?? {};
  // The pattern lets through a plain code such as `invalid_request`, but no spaces, capitals,
  // digits or addresses, since the result goes into the failure's detail.
  if (typeof error === 'string' && /^[a-z_]{1,48}$/.test(error)) return error;
  return status === 200 ? 'no_token' : `http_${status}`;
}

export const tokenAddress = ({ zentrik }: Pick<AccountHosts, 'zentrik'>) => zentrik + SIGNIN_WIRE.tokenPath;

async function post(address: string, form: Record<string, string>, timeoutMs: number): Promise<Answered> {
  const response = await request(address, {
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams(form).toString(),
    redirect: 'error',
    timeoutMs,
  });
  // Read for error statuses too, because the `error` word is in the body. This stands outside the
  // `try`: a failed read rejects, while a body that can't be parsed gives a null answer and keeps
  // its status.
  const body = String(await readBody(response, mostBytes));
  try {
    return { status: response.status, answer: z.record(z.string(), z.unknown()).parse(JSON.parse(body)) };
  } catch {
    return { status: response.status, answer: null };
  }
}

export async function exchangeCode(
  hosts: AccountHosts,
  { code, verifier }: { code: string; verifier: string },
): Promise<{ tokens: TokenAnswer } | Refused> {
  const address = tokenAddress(hosts);
  const { host } = new URL(address);
  // OAuth wants the same client and redirect address here as in the login link, and the verifier
  // whose hash was sent there as the challenge.
  const form = {
    grant_type: 'authorization_code',
    client_id: hosts.clientId,
    redirect_uri: redirectAddress(hosts),
    code,
    code_verifier: verifier,
  };
  try {
    const answered = await post(address, form, callMs);
    const outcome = tokenOutcome(answered);
    // An expired code needs no detail. A 502 with an HTML page, by contrast, has a null answer and
    // leaves here as `token_failed` with the code `http_502`.
    if ('tokens' in outcome || outcome.reason === 'expired_code') return outcome;
    return { ...outcome, detail: { code: refusalCode(answered), host } };
  } catch (failure) {
    // Null when no error in the chain of causes carries a known word; the detail then says
    // `other`.
    const network = networkCode(failure);
    console.warn('[account] sign-in token request failed:', network, host);
    return { reason: 'token_failed', detail: { code: network ?? 'other', host } };
  }
}

/** Fails when the service does not answer. */
export const refreshTokens = (address: string, clientId: string, refreshToken: string) =>
  post(address, { grant_type: 'refresh_token', client_id: clientId, refresh_token: refreshToken }, callMs);

/** Never fails: who gives a token up has no more use for it. */
export async function revokeToken(
  address: string,
  clientId: string,
  token: string,
  hint: 'refresh_token' | 'access_token',
): Promise<void> {
  const form = { client_id: clientId, token, token_type_hint: hint };
  try {
    // Only a final `/token` is replaced, so `/v1/oauth/token` becomes `/v1/oauth/revoke`; an
    // address with another ending is called unchanged.
    const { status } = await post(address.replace(/\/token$/, '/revoke'), form, revokeMs);
    if (status >= 300) console.warn('[account] remote revocation failed:', status);
  } catch (failure) {
    console.warn('[account] remote revocation unavailable:', (failure as Error).name);
  }
}

/**
 * A blank or wrongly typed field becomes undefined instead of failing the whole answer.
 */
const word = z.string().trim().min(1).optional().catch(undefined);
const userInfo = z.object({
  ...{ sub: word, email: word, name: word, username: word, space: z.unknown().optional() },
  staff: z.boolean().optional().catch(undefined),
});
export type UserInfo = z.infer<typeof userInfo>;

/** Whose token it is; nothing while the service does not say. */
export async function readUserInfo({ zentrik }: AccountHosts, token: string): Promise<UserInfo | undefined> {
  try {
    const response = await request(zentrik + SIGNIN_WIRE.userinfoPath, {
      headers: { authorization: `Bearer ${token}` },
      redirect: 'error',
      timeoutMs: callMs,
    });
    const body = String(await readBody(response, mostBytes));
    // A refused token, a malformed body and a network failure all end as undefined, so the caller
    // can't tell them apart.
    return response.ok ? userInfo.parse(JSON.parse(body)) : undefined;
  } catch {
    return undefined;
  }
}

/** Tells the product's site that the person has the app. Nobody waits for it. */
export async function tellSeen({ api }: AccountHosts, token: string): Promise<void> {
  const headers = { authorization: `Bearer ${token}` };
  // The body is cancelled because nobody reads it, and the catch keeps a call that isn't awaited
  // from ending as an unhandled rejection.
  await request(api + SIGNIN_WIRE.seenPath, { method: 'POST', headers, redirect: 'error', timeoutMs: revokeMs })
    .then((response) => response.body?.cancel())
    .catch(() => undefined);
}
