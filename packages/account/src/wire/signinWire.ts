import type { HostKey } from '../access.ts';

/** Addresses of services, by what is called there. `api`: the product's own site. Without a slash at the end. */
export type ServiceHosts = Record<HostKey | 'api', string>;

export const SIGNIN_WIRE = {
  /** By the address of the sign-in site. One that is not listed serves everything itself. */
  sites: {} as Readonly<Record<string, ServiceHosts>>,
  loginPath: '/api/auth/login',
  callbackPath: '/api/auth/callback',
  tokenPath: '/v1/oauth/token',
  userinfoPath: '/v1/oauth/userinfo',
  seenPath: '/api/desktop/seen',
  login: {
    intent: 'intent',
    challenge: 'code_challenge',
    state: 'state',
    port: 'loopback_port',
    confirm: 'loopback_confirm',
    proof: 'loopback_proof',
    prompt: 'prompt',
    workspace: 'workspace_hint',
  },
  link: { code: 'code', state: 'state', error: 'error', anon: 'anon' },
} as const;
