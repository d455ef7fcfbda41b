import type { Refused } from './reply.ts';

/** The service's account of why it said no; outside input. */
export interface ServiceError {
  code?: unknown;
  message?: unknown;
  param?: unknown;
  from?: unknown;
}

export const declinedPrompt = 'Zentrik declined this prompt. Rephrase it and try again.';
function busyWords(seconds: number): string {
  const pause = seconds < 90 ? `${Math.ceil(seconds)} seconds` : `${Math.ceil(seconds / 60)} minutes`;
  return `Zentrik is busy. Try again in ${seconds > 1 ? pause : 'a few minutes'}: it won’t be charged twice.`;
}
export const offlineWords = 'Zentrik can’t be reached. Check your connection, then try again.';
export const lateWords = 'Zentrik took too long to answer. Try again: it won’t be charged twice.';

const textOf = (value: unknown) => (typeof value === 'string' && value.trim() ? value.trim() : undefined);
const refusedAs = (status: number, message?: string) =>
  `Zentrik refused this (${status})${message ? `: ${message.replace(/\.$/, '')}` : ''}.`;

/**
 * What the person reads when the service says no. `onPlan`: the plan would have paid, no key was used. `busySeconds`: how
 * long it wants to be left alone, where it says so.
 */
export function refusalWords(status: number, error: ServiceError, onPlan: boolean, busySeconds = 0): Refused {
  const message = textOf(error.message);
  if (status === 401)
    return onPlan
      ? { answer: 'Zentrik turned the sign-in away. Sign in again, then try again.' }
      : { answer: 'Zentrik no longer takes your API key. Add a new one, then try again.', need: 'new_key' };
  if (status === 402) return { answer: 'Your Zentrik credits are used up. Add some, then try again.', need: 'credits' };
  if (error.from === 'app' && message) return { answer: message, cause: textOf(error.code) ?? 'other' };
  if (status === 403 && error.code === 'insufficient_api_key_scope')
    return { answer: `Your Zentrik API key may not do this${message ? `: ${message}` : ''}. Use another key.` };
  if (error.code === 'content_policy_violation' || (status === 400 && error.param === 'prompt'))
    return { answer: declinedPrompt, cause: 'declined_prompt' };
  if (status === 429 || status >= 500) return { answer: busyWords(busySeconds), cause: 'busy' };
  return { answer: refusedAs(status, message), cause: 'refused' };
}
