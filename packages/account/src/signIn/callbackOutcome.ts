/*
 * Sorts the text of a returning link into ignore, a reason for failure, or a code to go on with;
 * the first check that fails decides.
 */
import type { AccountHosts } from '../wire/accountHosts.ts';
import { redirectAddress } from '../wire/signInLink.ts';
import { SIGNIN_WIRE } from '../wire/signinWire.ts';

type CallbackOutcome = { ignore: true } | { reason: string } | { code: string; webAnonId: string | null };

const { link: keys } = SIGNIN_WIRE;
const anonId = /^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/;

/** Nothing but the host and a query. */
export const isBareLink = ({ hash, password, pathname, port, username }: URL) =>
  !hash && !password && !port && !username && (pathname === '' || pathname === '/');

/** Reads what the sign-in site sent back. What belongs to another sign-in, as an old tab's, is ignored. */
export function callbackOutcome(
  text: string,
  { hosts, scheme, state }: { hosts: AccountHosts; scheme: string; state: string },
): CallbackOutcome {
  if (!URL.canParse(text)) return { ignore: true };
  const link = new URL(text);
  // An absent parameter and a blank one both become an empty string.
  const value = (name: string) => link.searchParams.get(name)?.trim() ?? '';
  const isForUs = link.protocol === `${scheme}:` && link.host === 'callback' && isBareLink(link);
  // The state comes before the error, so a refusal meant for another attempt cannot end this one.
  if (!isForUs || value(keys.state) !== state) return { ignore: true };
  const error = value(keys.error);
  // Only a short plain word is passed on: access_denied stays, while a text with spaces becomes
  // provider_error.
  if (error) return { reason: /^\w{1,64}$/.test(error) ? error : 'provider_error' };
  if (value('client_id') !== hosts.clientId || value('redirect_uri') !== redirectAddress(hosts))
    return { reason: 'invalid_transaction' };
  const code = value(keys.code);
  if (!code) return { reason: 'unreadable' };
  const anon = value(keys.anon);
  // A malformed id is dropped without failing the sign-in.
  return { code, webAnonId: anonId.test(anon) ? anon : null };
}
