/*
 * Keeps projects and their versions in memory and takes new versions in steps. A version starts
 * with begin, which records the order; needed then names the files still to be sent, and submit
 * starts a delayed check. That check joins files that came in parts, looks for missing ones and,
 * if all is there, publishes the version or saves it as a conflict. Limits and waiting times come
 * from one set of rules that can be changed while it runs.
 */
import { canonicalText } from '@vantora/sync/manifest.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { type Account, secret } from './accounts.ts';
import { createBlobStore } from './blobStore.ts';
import { refused } from './purses.ts';

/**
 * Digests are compared as text, so only lowercase hex is let in; otherwise one file could have two
 * keys.
 */
const blob = z.object({ sha256: z.string().regex(/^[\da-f]{64}$/), size: z.number().int().min(0) });
export const begun = z.object({
  base_snapshot_id: z.string().nullable(),
  resolves_conflict_snapshot_ids: z.array(z.string()),
  summary: z.object({ text: z.string().max(2000), source: z.string() }).nullable(),
  manifest: z.object({
    format_version: z.literal(1),
    entrypoint: z.string(),
    files: z.array(blob.extend({ path: z.string() })),
  }),
});
export type Begun = z.infer<typeof begun>;

/**
 * Each rule has a default, so parsing an empty object gives the full set.
 */
const rules = z.object({
  /** How long a sent version is looked at before it counts. */
  verifySeconds: z.number().default(0.2),
  uploadSeconds: z.number().default(86_400),
  grantSeconds: z.number().default(900),
  syncAllowed: z.boolean().default(true),
  maxCompositions: z.number().default(100),
  maxFiles: z.number().default(10_000),
  maxFileBytes: z.number().default(5 * 2 ** 30),
  maxProjectBytes: z.number().default(10 * 2 ** 30),
  maxManifestBytes: z.number().default(8 * 2 ** 20),
  /** Ends the next versions that are looked at with this code. */
  fails: z.string().nullable().default(null),
  /** Reviews whose people may work on a composition, by the id of the review. */
  shares: z.record(z.string(), z.string()).default({}),
});

export interface Snapshot {
  id: string;
  /**
   * The version that this one was made from, or null for a first one.
   */
  base_snapshot_id: string | null;
  publication_outcome: 'published' | 'conflict_saved';
  /**
   * What was the latest when this one arrived too late; null for a published version.
   */
  conflicted_with_snapshot_id: string | null;
  conflict_state: 'open' | 'resolved' | 'discarded' | null;
  resolved_by_snapshot_id: string | null;
  created_by: string;
  created_by_name: string;
  summary: string;
  summary_source: string;
  manifest_sha256: string;
  created_at: string;
  manifest: Begun['manifest'];
  preview?: { upload: string; version: string };
}

export interface Upload {
  id: string;
  /**
   * Chosen by the caller. A second begin with the same key returns this upload instead of a new
   * one.
   */
  key: string;
  /**
   * Fixed at the beginning, so the id of the version is known before it exists.
   */
  snapshotId: string;
  by: Account;
  status: 'pending' | 'verifying' | 'completed' | 'failed' | 'expired';
  error: string | null;
  order: Begun;
  deadline: number;
  /**
   * Null until the upload is submitted.
   */
  verifyBy: number | null;
  /**
   * Also set when the check fails; status tells the two apart.
   */
  completedAt: string | null;
  /** By the digest of the file. */
  parts: Map<string, { id: string; stored: Map<number, string> }>;
}

export interface Composition {
  space: string;
  id: string;
  title: string;
  /** Another one after each change. */
  etag: string;
  /**
   * A removed project stays in the list, but its title is free again and it no longer counts
   * towards the limit.
   */
  removed: boolean;
  /**
   * The last published version. One saved as a conflict stands only in snapshots.
   */
  latest: Snapshot | null;
  /**
   * Newest first, with conflicts among them.
   */
  snapshots: Snapshot[];
  uploads: Upload[];
  createdAt: string;
}

/** What may be done at an address of the storage. */
type Grant =
  | { at: 'blob' | 'read'; sha256: string; size: number }
  | { at: 'part'; sha256: string; number: number; stored: Map<number, string> }
  | { at: 'small'; upload: string };

export const manifestDigest = (manifest: Begun['manifest']) => contentHash(canonicalText(manifest));

/** The projects that people keep in the cloud, and the contents of their files. */
export function createCloud() {
  const blobs = createBlobStore();
  const compositions: Composition[] = [];
  const grants = new Map<string, { grant: Grant; until: number }>();
  /** Small uploads for other purposes, such as pictures of cards. */
  const small = new Map<string, Uint8Array>();
  const stored: { sha256: string; part?: number }[] = [];
  let now = rules.parse({});

  const touch = (composition: Composition) => void (composition.etag = `"${randomUUID()}"`);
  // Case doesn't matter, and the project itself is left out, so it can keep its title or change
  // only the case.
  const isFree = (space: string, title: string, id: string) =>
    !compositions.some(
      (one) => one.space === space && one.id !== id && !one.removed && one.title.toLowerCase() === title.toLowerCase(),
    );

  function mayHold(space: string, title: string, id: string) {
    const other = compositions.find((one) => one.space === space && one.title.toLowerCase() === title.toLowerCase());
    if (isFree(space, title, id)) return;
    // Looks for the first free number: with Film and Film 2 taken, the refusal suggests Film 3.
    let nth = 2;
    while (!isFree(space, `${title} ${nth}`, id)) nth++;
    throw refused(409, 'vantora_composition_title_taken', 'Another project has this title.', {
      suggested_title: `${title} ${nth}`,
      conflicting_composition_id: other!.id,
    });
  }

  /** The parts of a file that came in parts become the file. */
  async function joinParts({ order, parts }: Upload) {
    for (const { sha256, size } of order.manifest.files) {
      const file = parts.get(sha256);
      // A file without parts may have come whole; if it didn't, verify finds it missing. A digest
      // listed twice needs joining only once.
      if (!file || blobs.has(sha256)) continue;
      // Parts can arrive in any order. They are sorted as numbers, since as text part 10 would
      // come before part 2.
      const inOrder = [...file.stored].toSorted(([one], [other]) => one - other).map(([, part]) => part);
      await blobs.join(inOrder, { sha256, size });
    }
  }

  function publish(composition: Composition, upload: Upload) {
    const { order, by } = upload;
    // Somebody else published in between if the latest is no longer the base. With A as base and B
    // as latest, the version is saved as a conflict; a first version has null on both sides and is
    // published.
    const moved = (composition.latest?.id ?? null) !== order.base_snapshot_id;
    const snapshot: Snapshot = {
      id: upload.snapshotId,
      base_snapshot_id: order.base_snapshot_id,
      publication_outcome: moved ? 'conflict_saved' : 'published',
      conflicted_with_snapshot_id: moved ? (composition.latest?.id ?? null) : null,
      conflict_state: moved ? 'open' : null,
      resolved_by_snapshot_id: null,
      created_by: by.id,
      created_by_name: by.name,
      summary: order.summary?.text ?? '',
      summary_source: order.summary?.source ?? 'none',
      manifest_sha256: manifestDigest(order.manifest),
      created_at: new Date().toISOString(),
      manifest: order.manifest,
    };
    composition.snapshots.unshift(snapshot);
    // The conflict is already in the list by now; it neither becomes the latest nor resolves
    // others.
    if (moved) return;
    composition.latest = snapshot;
    for (const one of composition.snapshots) {
      // Only conflicts that are open and named in the order are closed; one that was discarded
      // keeps its state.
      if (one.conflict_state !== 'open' || !order.resolves_conflict_snapshot_ids.includes(one.id)) continue;
      Object.assign(one, { conflict_state: 'resolved', resolved_by_snapshot_id: snapshot.id });
    }
  }

  async function verify(composition: Composition, upload: Upload) {
    // Has to come before the search for missing files, or those sent in parts would count as
    // missing.
    await joinParts(upload);
    const missing = upload.order.manifest.files.some(({ sha256 }) => !blobs.has(sha256));
    // A code set in the rules wins over the real result, so a failure can be had with all files
    // present.
    upload.error = now.fails ?? (missing ? 'files_missing' : null);
    upload.status = upload.error ? 'failed' : 'completed';
    upload.completedAt = new Date().toISOString();
    if (!upload.error) publish(composition, upload);
    // The etag changes after a failure too.
    touch(composition);
  }

  return {
    blobs,
    compositions,
    small,
    stored,
    rules: () => now,
    // Rules that the wish leaves out keep their present value. The merge is shallow, so a new
    // shares replaces the old one whole. A wish that doesn't parse throws before anything is set.
    change: (wish: unknown) => void (now = rules.parse({ ...now, ...(wish as object) })),

    grant(grant: Grant, base: string) {
      const token = secret();
      // Fixed when the address is given out: 900 seconds are added as 900,000 ms, and a later
      // change of the rule doesn't move it.
      const until = Date.now() + now.grantSeconds * 1000;
      grants.set(token, { grant, until });
      return { url: new URL(`/storage/${token}`, base).href, expires_at: new Date(until).toISOString() };
    },
    // An unknown token and one that has run out look the same to the caller.
    granted(token: string): Grant | undefined {
      const found = grants.get(token);
      return found && found.until > Date.now() ? found.grant : undefined;
    },

    create(space: string, id: string, title: string): { composition: Composition; isNew: boolean } {
      const known = compositions.find((one) => one.space === space && one.id === id);
      // Before the limit and the title check, so repeating a request works even in a full
      // workspace. The title of the repeat is ignored.
      if (known) return { composition: known, isNew: false };
      if (compositions.filter((one) => one.space === space && !one.removed).length >= now.maxCompositions) {
        throw refused(409, 'vantora_composition_limit_reached', 'The workspace is full.');
      }
      mayHold(space, title, id);
      const createdAt = new Date().toISOString();
      const composition: Composition = {
        ...{ space, id, title, createdAt, etag: '', removed: false, latest: null, snapshots: [], uploads: [] },
      };
      touch(composition);
      compositions.push(composition);
      return { composition, isNew: true };
    },
    rename(composition: Composition, title: string) {
      // Throws before anything changes, so a refused title leaves the old one and its etag.
      mayHold(composition.space, title, composition.id);
      composition.title = title;
      touch(composition);
    },
    remove(composition: Composition) {
      composition.removed = true;
      touch(composition);
    },

    begin(composition: Composition, { by, key, order }: { by: Account; key: string; order: Begun }) {
      const known = composition.uploads.find((one) => one.key === key);
      if (known) return { upload: known, isNew: false };
      const { files } = order.manifest;
      // Counts each path, so the same content under two paths counts twice here, although needed
      // asks for it once.
      const bytes = files.reduce((sum, { size }) => sum + size, 0);
      if (files.length > now.maxFiles || bytes > now.maxProjectBytes) {
        throw refused(413, 'vantora_composition_too_large', 'The project is too large.');
      }
      const upload: Upload = {
        ...{ id: randomUUID(), snapshotId: randomUUID(), key, by, order, status: 'pending', error: null },
        ...{ deadline: Date.now() + now.uploadSeconds * 1000, verifyBy: null, completedAt: null, parts: new Map() },
      };
      composition.uploads.push(upload);
      return { upload, isNew: true };
    },
    // The map keeps one entry for each digest, and contents already in the store are left out,
    // whichever project brought them.
    needed: ({ order, status }: Upload) =>
      status === 'pending'
        ? [...new Map(order.manifest.files.map(({ sha256, size }) => [sha256, { sha256, size }])).values()].filter(
            ({ sha256 }) => !blobs.has(sha256),
          )
        : [],
    /** Only what still waits for files takes any. */
    pending(upload: Upload): Upload {
      // No timer ends an upload; it expires when somebody next asks for it here.
      if (upload.status === 'pending' && upload.deadline < Date.now()) upload.status = 'expired';
      if (upload.status === 'pending') return upload;
      throw refused(409, 'vantora_upload_not_pending', `The upload is ${upload.status}.`);
    },
    submit(composition: Composition, upload: Upload) {
      upload.status = 'verifying';
      // The wait plus a minute of grace: with 0.2 seconds, 60,200 ms from now.
      upload.verifyBy = Date.now() + now.verifySeconds * 1000 + 60_000;
      // unref lets the process end while a check is still waiting.
      setTimeout(() => void verify(composition, upload), now.verifySeconds * 1000).unref();
    },
  };
}
