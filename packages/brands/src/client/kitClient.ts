/*
 * Builds the one object through which kits are read and changed, with all requests going through a
 * single `call`. Whatever answers with a whole kit passes through `keep`, which remembers it for
 * `kept` together with the sign-in that asked. Changes carry the revision that the caller saw, and
 * a two-step change goes on with the revision from its first step. Starting a scan links its job
 * to its kit, and `job` uses that link when it notes how the scan went.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { createDefaultKit, setDefaultKit } from '../edits/defaultKit.ts';
import { PRIMARY, setColorRole } from '../edits/colorRoles.ts';
import { checkRules, rulesOps } from '../edits/kitRules.ts';
import { createScanOutcomes } from '../edits/scanOutcomes.ts';
import { createSiteKits, startScan } from '../edits/siteKits.ts';
import { writeKitPlan } from '../edits/writePlan.ts';
import { addItem, type ItemFields } from '../files/kitFileAdder.ts';
import { z } from 'zod';
import { hasCode } from './brandApiError.ts';
import { createBrandCall, type Person } from './brandCall.ts';
import { type KitList, kitListShape, kitShape, madeKit, scanState } from './kitShape.ts';

const longestName = 256;
const nothing = z.unknown();

/** The brand kits of the workspace that the person is in. The service keeps them; nothing of them is kept here for long. */
export function createKitClient(person: Person) {
  const call = createBrandCall(person);
  const { signInNow } = person;
  const outcomes = createScanOutcomes();
  const create = createSiteKits(person);
  /** For whoever cannot wait. */
  const last = new Map<string, { signIn: unknown; kit: BrandKit }>();
  /** Which kit a scan fills, for the report of how it went. */
  const scans = new Map<string, string>();
  const defaults = createDefaultKit({
    signInNow,
    list: () => call(kitListShape, 'GET', '/v1/brand-kits'),
    set: (kitId) => setDefaultKit(call, kitId),
  });
  /** For whoever asked: somebody else may be signed in when the answer comes. */
  async function keep(ask: () => Promise<BrandKit>): Promise<BrandKit> {
    // Taken before the request: if the sign-in changes meanwhile, the kit is stored under the
    // earlier one and `kept` does not show it to the new person.
    const signIn = signInNow();
    const kit = await ask();
    last.set(kit.brand_kit_id, { signIn, kit });
    return kit;
  }
  const read = (kitId: string, signal?: AbortSignal) =>
    keep(() => call(kitShape, 'GET', `/v1/brand-kits/${encodeURIComponent(kitId)}`, undefined, signal));
  const giveRole = (kitId: string, revision: number, name: string, role: string | null) =>
    keep(() => setColorRole(call, kitId, revision, name, role));
  const follow = (kitId: string, jobId: string) => {
    scans.set(jobId, kitId);
    outcomes.started(kitId);
  };

  return {
    call,
    read,
    /** As it was last read by this person. */
    kept(kitId: string): BrandKit | undefined {
      const known = last.get(kitId);
      return known && known.signIn === signInNow() ? known.kit : undefined;
    },
    async list(): Promise<KitList> {
      // Has to be taken before the list is asked for, because by the time the answer comes it may
      // have moved on.
      const before = defaults.reading();
      return defaults.listed(await call(kitListShape, 'GET', '/v1/brand-kits'), before);
    },
    defaultKit: defaults.read,
    setDefault: defaults.pin,

    async create(site: string) {
      const made = await create(site);
      follow(made.brand_kit_id, made.job_id);
      return made;
    },
    createBlank: async (name: string): Promise<string> =>
      (await call(madeKit, 'POST', '/v1/brand/kits', { name: name.slice(0, longestName) })).brand_kit_id,
    async scan(kitId: string, site: string) {
      const scan = await startScan(call, kitId, site);
      follow(kitId, scan.job_id);
      return scan;
    },
    async job(jobId: string) {
      const state = await call(scanState, 'GET', `/v1/brand/scan/${encodeURIComponent(jobId)}`);
      // A job that this client did not start has no kit here and is noted under its own id. The
      // asked id is set last, since the service's state may lack one and then holds an empty text.
      return { ...outcomes.note(scans.get(jobId) ?? jobId, state), job_id: jobId };
    },
    /** `revision`: only as it was then. `onlyEmpty`: takes back one that was just made. */
    async remove(kitId: string, { onlyEmpty = false, revision }: { onlyEmpty?: boolean; revision?: number } = {}) {
      // Revision 7 with `onlyEmpty` gives "expected_revision=7&only_if_empty=true". The test is
      // against undefined, so revision 0 is sent too.
      const query = new URLSearchParams({
        ...(revision !== undefined && { expected_revision: String(revision) }),
        ...(onlyEmpty && { only_if_empty: 'true' }),
      });
      const path = `/v1/brand-kits/${encodeURIComponent(kitId)}${query.size ? `?${query}` : ''}`;
      // A kit that is already gone counts as removed. Any other failure is thrown, and then the
      // remembered kit and the default stay untouched.
      const at = await call(nothing, 'DELETE', path).then(
        () => 'done' as const,
        (failure: unknown) => {
          if (!hasCode(failure, 'brand_kit_not_found')) throw failure;
          return 'gone' as const;
        },
      );
      last.delete(kitId);
      defaults.forget(kitId);
      return { at };
    },

    async add(kitId: string, revision: number, fields: ItemFields): Promise<BrandKit> {
      const { role, ...others } = fields;
      // Only a primary colour needs two writes; everything else is added with its fields as they
      // are.
      if (fields.category !== 'colors' || role !== PRIMARY) return keep(() => addItem(call, kitId, revision, fields));
      // The colour goes in without its role first. If giving the role fails after that, the colour
      // stays in the kit without it.
      const added = await keep(() => addItem(call, kitId, revision, others));
      // The service names it anew where another colour has its name.
      const own = added.doc?.spec?.colors?.findLast(({ hex }) => hex === fields.hex);
      // Uses the revision after the adding, since the caller's is one step behind by then. Of
      // several colours with this hex the last one in the list is taken.
      return giveRole(kitId, added.revision ?? revision, own?.name ?? String(fields.name), PRIMARY);
    },
    setColorRole: giveRole,
    async setRules(kitId: string, revision: number, rules: unknown): Promise<BrandKit> {
      // Comes before the read, so rules that cannot be used cost no request.
      const wanted = checkRules(rules);
      // Read anew because the operations need the ids of the rules that are there now. The write
      // still names the caller's revision, not the one just read.
      const kit = await read(kitId);
      const ops = rulesOps(kit, wanted);
      // Without a difference nothing is written, and the kit comes back as it was just read.
      if (!ops.length) return kit;
      return keep(() => writeKitPlan(call, kitId, ops, 'Changed the rules', { revision }));
    },
    finish: (kitId: string, revision: number) =>
      keep(() => writeKitPlan(call, kitId, [{ op: 'finish_setup' }], 'Looked over', { revision })),
    verdict: (kitId: string, revision: number, itemId: string, verdict: 'keep' | 'drop') =>
      keep(() =>
        call(kitShape, 'POST', `/v1/brand/kits/${encodeURIComponent(kitId)}/review`, {
          item_id: itemId,
          verdict,
          expected_revision: revision,
        }),
      ),
  };
}

export type KitClient = ReturnType<typeof createKitClient>;
