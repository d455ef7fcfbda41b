/*
 * Checks the service's JSON and reshapes it into the records the app works with. `record` joins
 * both steps for one object: validate its shape, then rename its keys. The renaming goes one level
 * deep, so nested objects with underscored names are records of their own inside the larger
 * schemas. The exported types are inferred from the schemas and so change with them. One value
 * that fails its check fails the whole answer.
 */
import { z } from 'zod';
import { checkManifest } from '../manifest.ts';
import { isStorageAddress } from '../transfers/storageAddress.ts';
import type { Composition, PublicationOutcome, SyncSnapshot } from '../records.ts';

/** What the service answers. Its names are written with "_", the app's records are not. */

type Camel<Name> = Name extends `${infer Head}_${infer Tail}` ? `${Head}${Capitalize<Camel<Tail>>}` : Name;
/**
 * Does for types what `inCamel` does for values: `latest_snapshot_id` becomes `latestSnapshotId`
 * in both. The two have to stay in step, because the cast in `inCamel` hides a difference.
 */
type InCamel<Told> = { [Name in keyof Told as Camel<Name> & string]: Told[Name] };
/**
 * Renames the top-level keys only and passes the values on as they are.
 */
const inCamel = <Told extends object>(told: Told) =>
  Object.fromEntries(
    Object.entries(told).map(([name, value]) => [
      name.replace(/_(\w)/g, (_all, letter: string) => letter.toUpperCase()),
      value,
    ]),
  ) as InCamel<Told>;
/**
 * `z.object` drops keys it doesn't know, so a field that the service adds later is ignored and not
 * refused.
 */
const record = <Shape extends z.ZodRawShape>(shape: Shape) => z.object(shape).transform(inCamel);

const outcome = z.enum(['published', 'conflict_saved']) satisfies z.ZodType<PublicationOutcome>;
const id = z.string().min(1);
const text = z.string();
/**
 * A SHA-256 digest as 64 hex digits, lower case only, so digests can be compared as plain strings.
 */
const digest = z.string().regex(/^[\da-f]{64}$/);
/**
 * Has to be a time that `Date.parse` can read, but stays a string. Fields declared as `text`, such
 * as `created_at`, have no such check.
 */
const moment = z.string().refine((told) => !Number.isNaN(Date.parse(told)));
const count = z.number().int().min(0);
/**
 * Used for each address that files are sent to or fetched from, so one that `isStorageAddress`
 * refuses never reaches a transfer.
 */
const storageAddress = z.string().refine(isStorageAddress);

/**
 * Loose, unlike `record`: keys not listed here are kept and renamed too, and the cast takes them
 * as part of `Composition` unchecked.
 */
export const compositionTold = z
  .looseObject({ id, title: text, latest_snapshot_id: text.nullable() })
  .transform((told): Composition => inCamel(told) as Composition);

export const snapshotTold = record({
  id,
  composition_id: id,
  base_snapshot_id: text.nullable(),
  publication_outcome: outcome,
  conflicted_with_snapshot_id: text.nullable(),
  conflict_state: z.enum(['open', 'resolved', 'discarded']).nullable(),
  resolved_by_snapshot_id: text.nullable(),
  created_by: text,
  created_by_name: text.max(200),
  client_type: text,
  summary: text.max(2000),
  summary_source: text,
  manifest_sha256: digest,
  created_at: text,
  manifest: z.unknown().optional(),
}).transform((told, context): SyncSnapshot => {
  // Only an absent manifest becomes null; any other value has to pass `checkManifest`.
  if (told.manifest === undefined) return { ...told, manifest: null };
  const manifest = checkManifest(told.manifest, true);
  // The digest told beside the manifest must be that of the manifest itself. The issue makes the
  // parse fail, although the transform goes on to return a value.
  if (manifest.sha256 !== told.manifestSha256) context.addIssue({ code: 'custom', path: ['manifest_sha256'] });
  return { ...told, manifest };
});

/**
 * A bare shape and not a schema, so `uploadTold` and `begunTold` can both spread it and rename all
 * keys in one pass. An absent `result` becomes null.
 */
const upload = {
  upload_id: id,
  composition_id: id,
  snapshot_id: id,
  status: z.enum(['pending', 'verifying', 'completed', 'failed', 'expired']),
  error_code: text.nullable(),
  base_snapshot_id: text.nullable(),
  resolves_conflict_snapshot_ids: z.array(text),
  manifest_sha256: digest,
  upload_deadline: text,
  verification_deadline: text.nullable(),
  completed_at: text.nullable(),
  result: record({ snapshot_id: id, publication_outcome: outcome, conflicted_with_snapshot_id: text.nullable() })
    .nullish()
    .transform((told) => told ?? null),
};
export const uploadTold = record(upload);
export type SyncUpload = z.infer<typeof uploadTold>;

export const begunTold = record({ ...upload, needed_files: z.array(z.object({ sha256: digest, size: count })) });
export type BegunUpload = z.infer<typeof begunTold>;

/**
 * Absent headers become an empty object, so a sender needs no check before using them.
 */
const address = { url: storageAddress, headers: z.record(text, text).default({}) };
export const wholeGrantsTold = z.object({ files: z.array(record({ sha256: digest, expires_at: moment, ...address })) });
/** `stored`: the storage has the part, from a send that ended before it was noted. */
export const partGrantsTold = z.object({
  files: z.array(
    record({
      sha256: digest,
      multipart_upload_id: text.nullish(),
      expires_at: moment,
      parts: z.array(
        z.union([record({ part_number: count, stored: z.literal(true) }), record({ part_number: count, ...address })]),
      ),
    }),
  ),
});
export type WholeGrant = z.infer<typeof wholeGrantsTold>['files'][number];
export type PartGrants = z.infer<typeof partGrantsTold>['files'][number];

/**
 * The token goes back through `downloadUrls` in place of the snapshot's id, until its own expiry.
 */
export const downloadsTold = record({
  snapshot_id: id,
  manifest_sha256: digest,
  continuation_token: id,
  continuation_expires_at: moment,
  urls: z.array(record({ sha256: digest, size: count, url: storageAddress, expires_at: moment })),
});

export const limitsTold = z
  .object({
    sync_allowed: z.boolean(),
    limits: z.object({
      ...{ max_compositions: count, max_files: count, max_file_bytes: count },
      ...{ max_project_bytes: count, max_manifest_bytes: count },
    }),
    usage: z.object({ compositions: count }),
  })
  .transform(({ limits, sync_allowed: syncAllowed, usage }) => {
    // Takes out the limit on the number of compositions; the four limits left in `push` concern
    // files, sizes and the manifest.
    const { maxCompositions, ...push } = inCamel(limits);
    return { at: 'read' as const, syncAllowed, maxCompositions, compositions: usage.compositions, push };
  });
export type SyncLimits = z.infer<typeof limitsTold>;

/**
 * Null and absent both become null, the same value that `askOr404` gives for a 404.
 */
export const previewTold = z
  .object({ preview: record({ url: storageAddress, expires_at: moment, version: text }).nullish() })
  .transform(({ preview }) => preview ?? null);

/**
 * `nextToken` is what the caller hands in as `token` for the following page; null means there is
 * none.
 */
export const pageOf = <Item extends z.ZodType>(item: Item) =>
  record({ items: z.array(item), next_token: text.nullable() });
