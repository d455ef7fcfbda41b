/*
 * Turns a kept cloud order into a grant for one render. The key finds the order, and each step of
 * the render is written back under that same key, so a later attempt can read how far it came.
 */
import type { KeptClouds } from '@vantora/exports/keptClouds.ts';
import type { RenderParts } from '@vantora/exports/renderJob.ts';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';

/** The renderer's way to the cloud: it orders that one film at the person's cost, and holds no proof of theirs. */
export const createCloudAccess =
  (host: Pick<Host, 'emit' | 'joints' | 'paths' | 'server'>, keptClouds: KeptClouds): RenderParts['cloudAccess'] =>
  async (key, onOrdered) => {
    const kept = await keptClouds.find(key);
    // Without a kept order or a signed-in account there is no access, and no grant is issued.
    if (!kept || !(await host.joints.ask('account')?.signedIn())) return undefined;
    const { gatewayOf } = await import('../making/gatewayService.ts');
    const { address, issue } = gatewayOf(host);
    // The person has pressed Export, and seen that the cloud costs.
    const wish = { project: kept.project, isReceived: async () => false, ask: async () => true };
    const grant = issue({
      project: kept.project,
      order: () => key,
      allowed: (_action, work) => payingOf(host).consent.with(wish, work),
      renders: {
        async recordOf({ asset_id: assetId }) {
          const { sends = [] } = (await keptClouds.find(key)) ?? {};
          return {
            ...{ reason: '', sends },
            unconfirmed: (now) => keptClouds.update(key, { sends: now, assetId: String(assetId) }),
            clear: () => keptClouds.update(key, { sends: [] }),
          };
        },
        async accepted(data) {
          onOrdered();
          // The order counts as placed whatever the answer holds. Its render_id wins over id: {id:
          // "a"} keeps "a", {id: "a", render_id: "b"} keeps "b", and anything but a string is not
          // kept.
          const { id, render_id: renderId = id } = (data ?? {}) as Record<string, unknown>;
          if (typeof renderId === 'string') await keptClouds.update(key, { renderId });
        },
      },
    });
    return { address: address(), ...grant };
  };
