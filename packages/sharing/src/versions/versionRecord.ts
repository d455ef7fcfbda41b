import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { projectFile } from '../records/projectFile.ts';

const order = z.object({
  client_operation_id: z.string(),
  title_snapshot: z.string(),
  coordinate_width: z.number(),
  coordinate_height: z.number(),
  duration_seconds: z.number(),
  render_settings: z.record(z.string(), z.never()),
  source_revision_id: z.null(),
  source_fingerprint: z.string().nullable(),
  local_upload: z.object({
    size_bytes: z.number(),
    checksum_sha256: z.string(),
    content_type: z.literal('video/mp4'),
  }),
  snapshot: z.object({ composition_id: z.string(), snapshot_id: z.string() }).optional(),
});

const failure = z.object({
  /** The review project that it was for. */
  projectId: z.string().nullable(),
  sentence: z.string(),
  /** The service's word for it. */
  reason: z.string(),
  /** No retry helps. */
  final: z.boolean(),
  /** A new export may. */
  exportHelps: z.boolean(),
  /** The video has arrived and is still being checked. */
  held: z.boolean(),
  /** Of the export that it came of; with another one it counts no longer. */
  exportKey: z.string(),
});
export type VersionFailure = z.infer<typeof failure>;

/** What a project has put on its review page, and what is on its way there. */
const record = z.object({
  last: z
    .object({
      projectId: z.string(),
      versionId: z.string(),
      exportedAt: z.number(),
      fingerprint: z.string(),
      /** The project's files went with it. */
      files: z.boolean(),
    })
    .nullable()
    .default(null),
  pending: z
    .object({
      projectId: z.string(),
      body: order,
      exportedAt: z.number(),
      /** Once the service has made it. */
      videoId: z.string().nullable(),
      /** The order went out, and no answer has come. */
      unanswered: z.boolean(),
      reviewSent: z.object({ since: z.string(), until: z.string() }).nullable(),
      /** The service would not take the files. */
      snapshotRefused: z.boolean(),
      checkingSince: z.number().nullable(),
    })
    .nullable()
    .default(null),
  failure: failure.nullable().default(null),
});
export type VersionRecord = z.infer<typeof record>;
export type PendingVersion = NonNullable<VersionRecord['pending']>;

const file = projectFile('review-version.json', record);

export async function readVersions(project: Folder): Promise<VersionRecord> {
  return (await file.read(project)) ?? { last: null, pending: null, failure: null };
}

/** Only while the project's export lock is held, which the versions' own steps hold. */
export async function changeVersions(project: Folder, change: Partial<VersionRecord>): Promise<VersionRecord> {
  const next = { ...(await readVersions(project)), ...change };
  await file.write(project, next);
  return next;
}
