/*
 * Turns a project's ready export into the order body for the review service and refuses films that
 * cannot go. The checks run in a fixed order: an export exists, its size, what probe reads, its
 * length, then checksum and snapshot, so a film refused early is never hashed. ExportFirst and
 * SourceChanged are thrown for what the person can settle, ReviewFailed for films over a limit.
 * Each call makes a new client_operation_id; reusing an earlier order is the caller's decision.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { VersionFiles } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { hashOfFile } from '@vantora/system/files/contentVersion.ts';
import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import type { ExportOrder, VersionSnapshot } from '../client/reviewClient.ts';
import { ReviewFailed } from '../client/reviewFailed.ts';
import { titleFor } from '../records/reviewRecord.ts';
import type { ExportSource } from './exportSource.ts';

/**
 * Both limits let the exact value pass: 4,000,000,000 bytes and 14,400 seconds are still allowed.
 */
const largestBytes = 4e9;
const longestSeconds = 4 * 3600;

/** Nothing came of it, but a new export may help. */
export class ExportFirst extends Refusal {}

/** The project's files were to go with the film, and the cloud has another state of them. */
export class SourceChanged extends Refusal {
  constructor() {
    super('Source changed after preparation. Retry sharing, or choose video-only explicitly.');
  }
}

export interface PreparedExport {
  file: string;
  exportedAt: number;
  body: ExportOrder;
}

interface Wanted {
  title: string;
  source: ExportSource;
  /** The project's state in the cloud that was sent when the film was made. */
  snapshotFor: (project: Folder, fingerprint: string) => Promise<VersionSnapshot | null>;
  files: VersionFiles | undefined;
}

/** The order for the project's latest export. Nothing has left the computer yet. */
export async function prepareExport(
  project: Folder,
  { files, snapshotFor, source: { ready }, title }: Wanted,
): Promise<PreparedExport> {
  if (!ready) throw new ExportFirst('Export an MP4 of the project as it is now first.');
  const { exportedAt, file, fingerprint } = ready;
  // A file that has gone since makes stat throw as it is, not as ExportFirst.
  const { size } = await stat(file);
  if (size > largestBytes)
    throw new ReviewFailed(400, 'export_too_large', { details: { most: fileSize(largestBytes) } });
  const { seconds, video } = await probe(file).catch((cause: unknown) => {
    throw new ExportFirst("Couldn't read this video. Export it again.", { cause });
  });
  // A file without a picture, or of zero length, reads without an error, so it needs its own
  // refusal.
  if (!video || !seconds) throw new ExportFirst("Couldn't read this video. Export it again.");
  if (seconds > longestSeconds)
    throw new ReviewFailed(400, 'export_too_long', { details: { most: `${longestSeconds / 3600} hours` } });
  // The checksum is also how a later try recognises the film of its pending version.
  const checksum = await hashOfFile(file);
  // With 'none' the cloud is not asked at all. Left undefined, a missing snapshot only means that
  // the film goes alone; with 'required' it stops here.
  const snapshot = files === 'none' ? null : await snapshotFor(project, fingerprint);
  if (files === 'required' && !snapshot) throw new SourceChanged();
  return {
    file,
    exportedAt,
    body: {
      client_operation_id: `export-${randomUUID()}`,
      title_snapshot: titleFor(title),
      coordinate_width: video.width,
      coordinate_height: video.height,
      duration_seconds: seconds,
      render_settings: {},
      source_revision_id: null,
      source_fingerprint: fingerprint,
      local_upload: { size_bytes: size, checksum_sha256: checksum, content_type: 'video/mp4' },
      ...(snapshot && { snapshot }),
    },
  };
}
