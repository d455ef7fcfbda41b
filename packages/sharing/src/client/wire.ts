/*
 * Checks the answers of the review service with zod schemas, from which the exported types are
 * inferred. Fields the app can do without are nullish or fall back through `catch`; a wrong value
 * in another field makes the whole parse throw. Keys not named in an object schema are dropped.
 * The smaller schemas are built into the larger ones, so a change to `entitlements` or
 * `shareSettings` reaches projects, pages and spaces.
 */
import { z } from 'zod';

/** What the review service answers, as far as the app reads it. */

const accessMode = z.enum(['private', 'public', 'team', 'invite']);
const role = z.enum(['viewer', 'commenter', 'editor']);

const entitlements = z.object({
  workspace_id: z.string(),
  allowed_collaborative_access_modes: z.array(accessMode),
  can_offer_edit: z.boolean().optional(),
});

export const shareSettings = z.object({
  access_mode: accessMode,
  default_role: role,
  comments_enabled: z.boolean(),
  revision: z.number().int(),
});
export type ShareSettings = z.infer<typeof shareSettings>;

/**
 * A bad title becomes an empty string, and a bad space, entitlement or thumbnail becomes null. An
 * unknown `sharing_state` fails the project.
 */
export const project = z.object({
  project_id: z.string().min(1),
  studio_project_id: z.string().nullish(),
  title: z.string().catch(''),
  created_at: z.string(),
  space: z.object({ id: z.string(), name: z.string() }).nullable().catch(null),
  review_url: z.string().nullish(),
  authenticated_review_url: z.string().nullish(),
  takedown_url: z.string().nullish(),
  sharing_state: z.enum(['registered', 'on', 'off', 'paused', 'taken_down']),
  share: shareSettings,
  composition_id: z.string().nullish(),
  review_entitlements: entitlements.nullable().catch(null),
  latest_ready_version_id: z.string().nullish(),
  latest_ready_thumbnail: z
    .object({ version_id: z.string(), expires_at: z.string(), url: z.string() })
    .nullish()
    .catch(null),
});
export type ReviewProject = z.infer<typeof project>;

/**
 * The items have no fallback, so one project that does not parse fails the page.
 */
export const projectPage = z.object({
  items: z.array(project),
  review_entitlements: entitlements.nullable().catch(null),
  next_cursor: z.string().nullish(),
});

export const registered = z.object({ project_id: z.string().min(1), created: z.boolean() });

/**
 * `revoked_at` divides the listing in `grantCalls.ts`: null, missing or empty means live.
 */
export const grant = z.object({
  id: z.string().min(1),
  email: z.string(),
  role,
  revision: z.number().int(),
  revoked_at: z.string().nullish(),
  can_revoke: z.boolean().optional(),
});
export type Grant = z.infer<typeof grant>;
export const grantPage = z.object({ items: z.array(grant), next_cursor: z.string().nullish() });

export const moderation = z.object({
  message: z.string(),
  review_request: z.enum(['available', 'requested', 'resolved']),
  strikes: z.number().int(),
});

/**
 * `upload` may be missing or null; unreadable upload headers become an empty record, but a
 * `put_url` is required.
 */
export const exported = z.object({
  video_id: z.string().min(1),
  version_id: z.string().min(1),
  status: z.enum(['upload_pending', 'processing', 'checking', 'ready', 'failed', 'removed']),
  screening: z.enum(['checking', 'held']).nullish(),
  failure_reason: z.string().nullish(),
  moderation: moderation.nullish(),
  upload: z.object({ put_url: z.string(), headers: z.record(z.string(), z.string()).catch({}) }).nullish(),
});
/** A version's film at the service. */
export type ReviewExport = z.infer<typeof exported>;

/**
 * Items stay unknown for the reader to check one by one. If `items` is no list, the page counts as
 * empty.
 */
export const feedbackPage = z.object({
  items: z.array(z.unknown()).catch([]),
  next_cursor: z.string().nullish(),
  change_cursor: z.string().nullish(),
});

/**
 * Never throws: an unreadable answer becomes null, so a decision the service accepted does not
 * look like a failure.
 */
export const decided = z.object({ status_revision: z.number().int() }).nullish().catch(null);

/**
 * A space that does not say clearly that it can create reviews counts as one that cannot.
 */
export const space = z.object({
  space_id: z.string().min(1),
  name: z.string(),
  can_create_review: z.boolean().catch(false),
  last_used_at: z.string().nullish(),
  review_entitlements: entitlements.nullable().catch(null),
});

export const reviewAccess = z.object({ review: z.boolean(), project_files: z.boolean() });
