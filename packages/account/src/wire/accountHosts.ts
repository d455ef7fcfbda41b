import { CHANNEL } from '@vantora/studio-contracts/channel.ts';

import { SIGNIN_WIRE, type ServiceHosts } from './signinWire.ts';

export interface AccountHosts extends ServiceHosts {
  /** Where the person signs in. */
  site: string;
  /** This app, for the sign-in site. */
  clientId: string;
  /** Somebody who is signed in without a sign-in, for tests. */
  testName: string | null;
}

const usualClient = 'vantora-desktop';

/** Where the maker's services are; nothing for a copy that works alone. An installed copy passes an empty `env`. */
export function accountHosts(
  env: NodeJS.ProcessEnv,
  backend?: Pick<AccountHosts, 'site' | 'clientId'>,
): AccountHosts | undefined {
  const given = (name: string) => env[name]?.trim().replace(/\/+$/, '') || undefined;
  const site = backend?.site ?? given('VANTORA_SIGNIN_SITE') ?? CHANNEL.signinSite;
  if (!site) return undefined;
  const itself: ServiceHosts = { zentrik: site, zentrikApi: site, snipfoldApi: site, api: site };
  const hosts = SIGNIN_WIRE.sites[site] ?? itself;
  const all = given('VANTORA_SIGNIN_ZENTRIK');
  const zentrikApi = given('VANTORA_ZENTRIK_API') ?? hosts.zentrikApi;
  return {
    ...hosts,
    ...(all ? { zentrik: all, zentrikApi: all, snipfoldApi: all } : { zentrikApi }),
    site,
    clientId: backend?.clientId ?? given('VANTORA_DESKTOP_OAUTH_CLIENT_ID') ?? usualClient,
    testName: given('VANTORA_TEST_ACCOUNT') ?? null,
  };
}

/** Names an account in folders and keys that are kept for each account; one name can exist on several sites. */
export function accountPrincipal(
  name: string | null | undefined,
  { site, testName }: Pick<AccountHosts, 'site' | 'testName'>,
): string | null {
  if (testName) return `test:${testName}`;
  if (!name) return null;
  return site === CHANNEL.signinSite ? name : `${name} on ${site}`;
}

export function payerPrincipal(principal: string | null, workspace: string | undefined): string | null {
  return principal && workspace ? `${principal} in workspace ${workspace}` : principal;
}
