import { request } from '@vantora/system/http/request.ts';
import type { MomentBundles } from '@vantora/tools/library/momentsRoute.ts';
import type { Host } from '../host.ts';

interface BundleHost {
  joints: Pick<Host['joints'], 'ask'>;
  paths: Pick<Host['paths'], 'packaged'>;
}

/** Where the code of Moments lies. A copy that runs from its sources may name a place of its own. */
export function momentBundlesOf({ joints, paths }: BundleHost): MomentBundles | undefined {
  const base = paths.packaged ? undefined : process.env.VNA_DESKTOP_MOMENT_BUNDLES;
  return joints.ask('momentBundles') ?? (base ? { base, fetch: request } : undefined);
}
