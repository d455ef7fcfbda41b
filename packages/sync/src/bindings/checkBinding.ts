import { z } from 'zod';
import type { BindingKey, SyncBinding, SyncedFile } from '../records.ts';

const isDigest = (value: unknown) => typeof value === 'string' && /^[\da-f]{64}$/.test(value);
/** Read with every status, and up to ten thousand files long: a schema for each of them would take its time. */
const files = z.custom<SyncedFile[]>(
  (list) =>
    Array.isArray(list) &&
    (list as Partial<SyncedFile>[]).every(
      (file) => typeof file?.path === 'string' && isDigest(file.sha256) && typeof file.size === 'number',
    ),
);
const manifest = z.looseObject({ format_version: z.literal(1), entrypoint: z.string(), files });

export const bindingKey = z.looseObject({ backend: z.string(), account: z.string(), projectPath: z.string() });

/** What a binding cannot do without. The rest of it may be another version's, and is kept as it is. */
const bindingShape = bindingKey.extend({
  version: z.literal(1),
  compositionId: z.string().min(1),
  ownerSpaceId: z.string().min(1),
  base: z.object({ snapshotId: z.string(), manifest, manifestSha256: z.string().refine(isDigest) }).nullable(),
  inflight: z.looseObject({ idempotencyKey: z.string(), manifest }).nullable().catch(null),
  savedHere: z.array(z.string()).catch([]),
  sharedFrom: z.looseObject({ reviewProjectId: z.string().min(1) }).optional(),
  placedIn: z
    .string()
    .regex(/^[\w-]+$/)
    .optional()
    .catch(undefined),
  owner: z
    .object({ name: z.string(), kind: z.enum(['personal', 'team']) })
    .optional()
    .catch(undefined),
});

/** A stored binding as the one of this key; nothing when it is no binding, or another one's. */
export function checkBinding(record: unknown, key: BindingKey): SyncBinding | undefined {
  const { data } = bindingShape.safeParse(record);
  if (data?.backend !== key.backend || data.account !== key.account || data.projectPath !== key.projectPath)
    return undefined;
  const { placedIn, owner, ...binding } = data;
  const details = { ...(owner && { owner }), ...(placedIn !== undefined && binding.sharedFrom && { placedIn }) };
  return { ...binding, ...details } as unknown as SyncBinding;
}
