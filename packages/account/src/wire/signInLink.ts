import { createHash } from 'node:crypto';

import type { AccountHosts } from './accountHosts.ts';
import { SIGNIN_WIRE } from './signinWire.ts';

const { login } = SIGNIN_WIRE;

interface SignInAsked {
  intent: string;
  verifier: string;
  state: string;
  /** Where the browser finds the app; without it the way back is a link of the app's own. */
  port: number | undefined;
  chooseAccount: boolean;
  workspace?: string | undefined;
}

export const redirectAddress = ({ site }: Pick<AccountHosts, 'site'>) => site + SIGNIN_WIRE.callbackPath;

/** The page on which the person signs in. The challenge is the S256 one of PKCE. */
export function loginUrl(hosts: AccountHosts, asked: SignInAsked): string {
  const { chooseAccount, intent, port, state, verifier, workspace } = asked;
  const query = new URLSearchParams({
    [login.intent]: `${intent}-v2`,
    client_id: hosts.clientId,
    redirect_uri: redirectAddress(hosts),
    [login.challenge]: createHash('sha256').update(verifier).digest('base64url'),
    [login.state]: state,
  });
  if (port !== undefined) {
    query.set(login.port, String(port));
    query.set(login.confirm, '1');
  }
  if (chooseAccount) query.set(login.prompt, 'select_account');
  if (workspace && /^[A-Za-z0-9-]{1,64}$/.test(workspace)) query.set(login.workspace, workspace);
  return `${hosts.api}${SIGNIN_WIRE.loginPath}?${query}`;
}

/** Only the app that made a link can send the browser on with the site's proof. */
export function vouchFor(
  attempt: { login?: string; oauthState: string } | undefined,
  query: URLSearchParams,
): string | null {
  const proof = query.get('proof') ?? '';
  if (!attempt?.login || query.get('state') !== attempt.oauthState) return null;
  if (!/^\d{1,16}\.[\w-]{43}$/.test(proof)) return null;
  const link = new URL(attempt.login);
  link.searchParams.set(login.proof, proof);
  return link.href;
}
