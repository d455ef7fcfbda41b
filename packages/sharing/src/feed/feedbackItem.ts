/*
 * Turns a comment of unknown shape from the service into the app's own `ReviewComment`. Parsing
 * comes first and gives nearly every field a fallback, so that one bad value costs that value and
 * not the comment; only a bad id loses the whole. The second step renames the parsed fields and
 * adds the picture's path, which the caller has to find out.
 */
import type { ReviewComment } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import { z } from 'zod';

const text = z.string();
/**
 * The fallback also covers an absent field or one of another type, so readers have just text or
 * null to deal with.
 */
const orNull = text.nullable().catch(null);
const number = z.number();
const isTrue = z.boolean().catch(false);
/**
 * Limits what a drawing may hold. One with 5001 points fails as an anchor, and the comment stays
 * without it.
 */
const mostPoints = 5000;

/**
 * Negative times and those above a million fail, and with them the anchor that they are in.
 */
const seconds = z.number().min(0).max(1e6);
const points = z.tuple([z.number(), z.number()]).array().max(mostPoints);
/**
 * `kind` picks the one form that is checked. Only `elements` has a fallback of its own: a list of
 * 21 names is dropped while the drawing stays, whereas a bad `at` or a bad point costs the whole
 * anchor.
 */
const anchor = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('moment'), time: seconds }),
  z.object({ kind: z.literal('range'), start: seconds, end: seconds }),
  z.object({
    kind: z.literal('region'),
    points,
    at: seconds.optional(),
    elements: text.min(1).max(200).array().max(20).optional().catch(undefined),
  }),
]);

/**
 * `version_id` alone is indispensable here; without it the origin becomes null. Sizes that are
 * missing turn into 0, so whoever scales by them must expect that.
 */
const origin = z.object({
  version_id: text.min(1),
  title: z.string().trim().min(1).nullable().catch(null),
  exported_at: text.catch(''),
  coordinate_width: number.catch(0),
  coordinate_height: number.catch(0),
  source_fingerprint: orNull,
  snapshot: z.object({ composition_id: text, snapshot_id: text }).nullable().catch(null),
});

/** A comment as the service sends it. Reviewers' words are anybody's: only what has the right form counts. */
const item = z.object({
  id: z.string().regex(/^[\w-]{1,128}$/),
  parent_comment_id: orNull,
  body: text.catch(''),
  anchor: anchor.nullable().catch(null),
  board_target: z.record(text, z.unknown()).nullable().catch(null),
  origin_version: origin.nullable().catch(null),
  frame: z.object({ url: text }).nullable().catch(null),
  author_display_name: text.catch('Reviewer'),
  author_role: orNull,
  status: orNull,
  resolution: orNull,
  forwarded: isTrue,
  revision: number.catch(0),
  status_revision: number.nullable().catch(null),
  created_at: text.catch(''),
  deleted_at: z.unknown().optional(),
  can_resolve: isTrue,
  decided_by: z.object({ display_name: text, at: orNull }).nullable().catch(null),
  analytics_ref: z
    .string()
    .regex(/^[\da-f]{32}$/)
    .optional()
    .catch(undefined),
});
export type FeedbackItem = z.infer<typeof item>;

/**
 * Gives undefined instead of throwing, which lets `readFeedback` leave out a bad comment and keep
 * the rest of its page.
 */
export const readFeedbackItem = (value: unknown): FeedbackItem | undefined => item.safeParse(value).data;

/** `framePath`: where the picture that the reviewer saw lies in the project by now. */
export function commentOf(one: FeedbackItem, framePath: string | null): ReviewComment {
  // Null when the service named no usable version; the `&&` below then passes that null on as the
  // origin.
  const seen = one.origin_version;
  return {
    ...{ id: one.id, parentId: one.parent_comment_id, body: one.body },
    ...{ anchor: one.anchor, boardTarget: one.board_target },
    origin: seen && {
      ...{ versionId: seen.version_id, title: seen.title, exportedAt: seen.exported_at },
      ...{ width: seen.coordinate_width, height: seen.coordinate_height },
      snapshot: seen.snapshot && {
        compositionId: seen.snapshot.composition_id,
        snapshotId: seen.snapshot.snapshot_id,
      },
    },
    ...{ framePath, hasFrame: one.frame !== null },
    ...{ author: one.author_display_name, authorRole: one.author_role },
    ...{ status: one.status, resolution: one.resolution, forwarded: one.forwarded },
    ...{ revision: one.revision, statusRevision: one.status_revision, createdAt: one.created_at },
    deleted: one.deleted_at !== null && one.deleted_at !== undefined,
    canResolve: one.can_resolve,
    ...{ decidedBy: one.decided_by?.display_name ?? null, decidedAt: one.decided_by?.at ?? null },
    ...(one.analytics_ref && { analyticsRef: one.analytics_ref }),
  };
}
