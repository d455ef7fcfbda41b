/*
 * Turns a website address into a kit with a running scan. It first looks for an unfinished,
 * untouched kit to use again, either the one remembered from a failed start or one in the person's
 * list with the same name, and makes a new kit only if there is none. The remembered kit is tied
 * to the sign-in that made it.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { boundToSignIn, createBrandCall, type BrandCall, type Person } from '../client/brandCall.ts';
import { hasCode } from '../client/brandApiError.ts';
import { kitListShape, kitShape, madeKit, startedScan } from '../client/kitShape.ts';
import { brandNameOf, siteAddress } from '../site/siteAddress.ts';
import { writeKitPlan } from './writePlan.ts';

const longestName = 256;

function addressOf(site: string): string {
  const url = siteAddress(site);
  if (!url) throw new Refusal('That isn’t a website we can read. Type its address, like yourbrand.com.');
  return url.href;
}

export const startScan = (call: BrandCall, kitId: string, site: string) =>
  call(startedScan, 'POST', '/v1/brand/scan', { brand_kit_id: kitId, url: addressOf(site) });

/** New and never finished, with nothing in it that somebody has put there: a scan writes into no real kit. */
function isLeftBehind({ doc = {}, setup_status: status }: BrandKit): boolean {
  const { assets = [], rules = [], spec = {} } = doc;
  const items = [...(spec.colors ?? []), ...(spec.product_surfaces ?? []), ...(spec.audio ?? []), ...assets];
  // Marks that the scan found itself do not count as somebody's work; any other origin keeps the
  // kit from being used again.
  const hasMarks = (spec.marks ?? []).some(({ origin }) => origin !== 'found');
  return status === 'in_progress' && !hasMarks && !rules.length && !items.some((item) => item.owner_added);
}

/** Makes kits from websites. A kit whose scan did not start is the next try's, so that no second one is made. */
export function createSiteKits(person: Person) {
  let unfinished: { id: string; signIn: unknown } | undefined;

  async function reused(call: BrandCall, name: string): Promise<string | undefined> {
    const before = unfinished;
    // Cleared before the first wait, so two calls at once cannot both take the kit from here.
    unfinished = undefined;
    const ids: string[] = before?.signIn === person.signInNow() ? [before!.id] : [];
    const { kits } = await call(kitListShape, 'GET', '/v1/brand-kits');
    ids.push(
      ...kits
        .filter((kit) => kit.owned && kit.name === name && kit.setup_status === 'in_progress')
        .map((kit) => kit.brand_kit_id),
    );
    // The set drops a second mention, as the remembered kit may be in the list too. The remembered
    // one comes first.
    for (const id of new Set(ids)) {
      const kit = await call(kitShape, 'GET', `/v1/brand-kits/${encodeURIComponent(id)}`).catch((failure: unknown) => {
        // A kit deleted meanwhile is passed over; any other failure ends the whole attempt rather
        // than leading to a second kit.
        if (!hasCode(failure, 'brand_kit_not_found')) throw failure;
        return undefined;
      });
      const isRead = ['queued', 'running'].includes(kit?.summary?.scan?.status ?? '');
      if (!kit || !isLeftBehind(kit) || isRead) continue;
      // The remembered kit may have been made for another site, so it takes the new name before
      // its scan.
      if (kit.name !== name) await writeKitPlan(call, id, [{ op: 'set_name', name }], 'Named after its site');
      return id;
    }
    return undefined;
  }

  return async (site: string): Promise<{ brand_kit_id: string; job_id: string }> => {
    // Checked first, so an address that cannot be read is refused before any kit is made.
    const address = addressOf(site);
    const name = brandNameOf(new URL(address)).slice(0, longestName);
    const signIn = person.signInNow();
    const call = createBrandCall(boundToSignIn(person));
    const id = (await reused(call, name)) ?? (await call(madeKit, 'POST', '/v1/brand/kits', { name })).brand_kit_id;
    // Set before the scan is asked for and cleared only once it has started: if the request
    // throws, the next call finds this kit.
    unfinished = { id, signIn };
    const scan = await startScan(call, id, address);
    unfinished = undefined;
    return { brand_kit_id: id, job_id: scan.job_id };
  };
}
