import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { z } from 'zod';
import { BrandApiError } from '../client/brandApiError.ts';
import type { BrandCall } from '../client/brandCall.ts';
import { kitShape } from '../client/kitShape.ts';

const plan = z.object({
  ops: z.array(z.unknown()).optional(),
  plan_sha256: z.string().min(1),
  revision_seen: z.int(),
});
type Plan = z.output<typeof plan>;

interface PlanOptions {
  /** Which the change was made for; a kit that has moved on is left alone. */
  revision?: number;
  beforeApply?: (plan: Plan) => unknown;
}

/** Has the service say what it would do, then do exactly that. */
export async function writeKitPlan(
  call: BrandCall,
  kitId: string,
  ops: readonly object[],
  reason: string,
  { beforeApply, revision }: PlanOptions = {},
): Promise<BrandKit> {
  const route = `/v1/brand/kits/${encodeURIComponent(kitId)}/write`;
  const planned = await call(plan, 'POST', route, { ops, reason });
  if (revision !== undefined && planned.revision_seen !== revision)
    throw new BrandApiError(409, 'brand_revision_stale', 'The kit changed. Open it again before changing its rules.');
  await beforeApply?.(planned);
  return call(kitShape, 'POST', `${route}/apply`, {
    ops: planned.ops ?? ops,
    reason,
    expected_plan_sha256: planned.plan_sha256,
    expected_revision: planned.revision_seen,
  });
}
