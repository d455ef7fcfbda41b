import { signedInRequest } from '@vantora/account/signedInRequest.ts';
import { request } from '@vantora/system/http/request.ts';
import type { MomentBundles } from '@vantora/tools/library/momentsRoute.ts';
import type { Host } from '../host.ts';

interface BundleHost {
  joints: Pick<Host['joints'], 'ask'>;
  paths: Pick<Host['paths'], 'packaged'>;
}

const longestMs = 60_000;

/**
 * Where the code of Moments lies: in the library of who is signed in. A copy that runs from its sources may name a place
 * of its own.
 */
export function momentBundlesOf({ joints, paths }: BundleHost): MomentBundles | undefined {
  const given = paths.packaged ? undefined : process.env.VNA_DESKTOP_MOMENT_BUNDLES;
  if (given) return { base: given, fetch: request };
  const account = joints.ask('account');
  if (!account) return undefined;
  const ask = signedInRequest({
    access: account.readAccess,
    host: 'snipfoldApi',
    timeoutMs: longestMs,
    tag: 'moments',
  });
  return {
    base: '/library/moments',
    fetch: async (path, { signal } = {}) =>
      (await ask('GET', String(path), undefined, signal ? { signal } : {})).response,
  };
}
