/*
 * Turns the outcome of a paid call into a response that a program can act on. `handBack` passes on
 * what the service answered, `lacking` says what is missing for payment, and `failureAnswer`
 * translates what was thrown. Refusals share one JSON shape, with the code for the program and the
 * message for whoever reads it.
 */
import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import { readBody } from '@vantora/system/http/request.ts';
import type { Response as ServiceAnswer } from 'undici';
import { PlanUnconfirmed } from '../paying/choosePayer.ts';
import { type PaidBy, PayerChanged } from '../paying/payer.ts';
import { SignedOut } from '../signedInRequest.ts';
import type { Caller } from './grants.ts';
import { pick } from './gatewayRequest.ts';

export const refuse = (status: number, code: string, message: string): Response =>
  Response.json({ error: { code, message } }, { status });

export const signInFirst = (): Response =>
  refuse(401, 'vantora_sign_in_required', 'The person has to sign in to Vantora first.');

/** What a program reads when nobody pays; the person has a card with what to do about it. */
const needs: Record<PayNeed, readonly [status: number, code: string, message: string]> = {
  key: [402, 'zentrik_api_key_missing', 'The person has to add a Zentrik API key first. Do not ask again until then.'],
  new_key: [401, 'zentrik_api_key_rejected', 'Zentrik no longer takes the person’s API key.'],
  credits: [402, 'zentrik_api_credits_exhausted', 'The credits of the person’s API key are used up.'],
  vna_usage: [402, 'vna_usage_exhausted', 'This month’s usage of the person’s plan is used up.'],
  vna_plan: [402, 'zentrik_api_key_missing', 'This needs a Vantora plan or a Zentrik API key of the person.'],
};

/** The same for the person, whose export it is. */
const ofExports: Record<PayNeed, string> = {
  key: 'Cloud export needs a Vantora plan or a Zentrik API key. Add one in Settings, or export on this computer.',
  new_key: 'Zentrik no longer takes your API key. Add a new one in Settings, or export on this computer.',
  credits: 'Your Zentrik credits are used up. Add some, or export on this computer.',
  vna_usage: 'This month’s usage of your plan is used up. Add a Zentrik API key, or export on this computer.',
  vna_plan: 'Cloud export needs a Vantora plan or a Zentrik API key. Add one in Settings, or export on this computer.',
};

/**
 * The caller hears of the need before the answer is made. Status and code stay the same for
 * exports and only the words change: `credits` gives 402 and `zentrik_api_credits_exhausted`
 * either way.
 */
export function lacking(caller: Caller, need: PayNeed): Response {
  caller.lacks?.(need);
  const [status, code, message] = needs[need];
  return refuse(status, code, caller.renders ? ofExports[need] : message);
}

/**
 * 67,108,864 bytes, the limit given for reading an answer into memory.
 */
const mostAnswered = 64 * 2 ** 20;

/** The service's answer, without what it says of its own connection. */
export async function handBack(caller: Caller, response: ServiceAnswer, by: PaidBy | undefined): Promise<Response> {
  const { headers, status } = response;
  const body = await readBody(response, mostAnswered);
  // A 401 blames whatever paid: without a key it is the sign-in, with one it is the key, which the
  // next step handles.
  if (status === 401 && by?.payer !== 'key') return signInFirst();
  // With a key, 401 becomes `new_key` and 402 `credits`; any other status gives no need. A 402
  // without a key is passed on as it came.
  const need = by?.payer === 'key' && ({ 401: 'new_key', 402: 'credits' } as const)[status];
  if (need) return lacking(caller, need);
  if (status === 403 && body.includes('"resource_access_denied"'))
    return refuse(403, 'zentrik_workspace_access_denied', 'The person’s workspace may not see this.');
  // `content-range` and `accept-ranges` let a program fetch in parts, and `retry-after` tells it
  // how long to wait.
  const kept = pick(headers, ['content-type', 'content-range', 'accept-ranges', 'retry-after']);
  // An empty body becomes null, because `Response` throws when a status such as 204 comes with a
  // body, even an empty one.
  return new Response(body.length ? new Uint8Array(body) : null, { status, headers: kept });
}

const onceWords = 'Ask for the same again: it is paid once.';

/** Whatever went wrong on the way, as an answer that a program can act on. */
export function failureAnswer(failure: unknown, signal: AbortSignal): Response {
  // Asked first, since a call that was called off also fails in some way and would pass for a
  // timeout or a lost connection.
  if (signal.aborted) return refuse(408, 'request_aborted', 'The request was called off.');
  const { cause, message } = failure as Error;
  // The known kinds come before the look at `cause`, so that one of them carrying a cause keeps
  // its own code.
  if (failure instanceof PlanUnconfirmed) return refuse(503, 'plan_unconfirmed', message);
  if (failure instanceof PayerChanged) return refuse(409, 'zentrik_resend_changed', message);
  if (failure instanceof SignedOut) return signInFirst();
  // A timeout is a cause too, so it has to be told apart before the general case below.
  if ((cause as { reason?: unknown } | undefined)?.reason === 'timeout')
    return refuse(504, 'zentrik_timeout', `Zentrik did not answer in time. ${onceWords}`);
  if (cause) return refuse(502, 'zentrik_unreachable', `${message} ${onceWords}`);
  if (isRefusal(failure)) return refuse(403, 'not_confirmed', message);
  // An unknown failure gets no answer made up for it and goes on to whoever called.
  throw failure;
}
