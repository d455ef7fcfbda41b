/*
 * Schemas that turn the publishing service's answers into plain objects. Small tolerant fields are
 * put together into larger objects, and many of these drop their undefined keys as a last step.
 * Strict fields such as job_id or authorize_url make the parse of their object fail; in the lists
 * of jobs and posts that costs just the one entry.
 */
import { publishPlatforms } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { z } from 'zod';

/** What the service answers, as far as the app reads it. A field of another form counts as not told. */

const text = z.string().optional().catch(undefined);
const number = z.number().optional().catch(undefined);
const yes = z.boolean().optional().catch(undefined);
const platform = z.enum(publishPlatforms).optional().catch(undefined);
/** Pages open it. */
const address = z
  .url({ protocol: /^https$/ })
  .optional()
  .catch(undefined);

/** What was not told is no field. */
const told = <Answer extends object>(answer: Answer) =>
  Object.fromEntries(Object.entries(answer).filter(([, value]) => value !== undefined)) as {
    /**
     * Optional keys stay optional and only undefined leaves the value's type, so a key that is
     * present has a real value.
     */
    [Field in keyof Answer]: Exclude<Answer[Field], undefined>;
  };

/**
 * The status is a plain string, so a state that the app does not know still comes through, while
 * an unknown platform is left out. An answer of job_id "a", status "done" and progress_pct "50"
 * keeps the first two alone, as "50" is no number.
 */
export const job = z
  .object({
    ...{ job_id: z.string().min(1), status: z.string(), platform, title: text, video_id: text, created_at: text },
    ...{ progress_pct: number, error_code: text, scheduled_at: text, published_at: text, url: address },
    ...{ thumbnail_url: address, calendar_at: text, account_name: text },
    ...{ visibility: text, account_status: text, failure_acknowledged_at: text },
    options: z.object({ not_launched: yes }).transform(told).optional().catch(undefined),
  })
  .transform(told);

/** One that cannot be read does not take the others with it. */
const listed = z
  .array(z.unknown())
  .catch([])
  .transform((all) => all.flatMap((one) => job.safeParse(one).data ?? []));
export const jobs = z.object({ jobs: listed });

/**
 * An unreadable quota_full reads as false, so doubt counts as quota left.
 */
export const status = z.object({ quota_full: z.boolean().catch(false), resets_at: text });
/**
 * An identity of another form becomes null, while a missing one stays undefined. Further keys
 * inside it pass through unchecked.
 */
export const connection = z.object({
  connected: z.boolean().catch(false),
  identity: z.looseObject({ display_name: text }).nullish().catch(null),
  can_read_stats: yes,
  connection_expires_at: text,
});
export const authorize = z.object({ authorize_url: z.string() });
export const slot = z.object({ scheduled_at: z.string() });
export const details = z.object({
  title: z.string(),
  description: z.string().catch(''),
  tags: z.array(z.string()).catch([]),
});

const limit = z.object({ max: z.number().positive(), unit: z.enum(['code_points', 'utf8_bytes', 'utf16']).optional() });
/**
 * One bad limit, such as a max of 0, fails the whole record, and its platform then has no limits
 * rather than some of them.
 */
const limits = z.record(z.string(), limit).optional().catch(undefined);
export const specs = z.object({
  platforms: z.object({ youtube: limits, instagram: limits, linkedin: limits }).catch({}),
});

const counts = {
  ...{ view_count: number, like_count: number, comment_count: number, share_count: number },
  ...{ watch_time_minutes: number, updated_at: text },
};
export const stats = z
  .object({
    ...{ status: z.string(), refresh: text, avg_watch_time_ms: number },
    ...{ watch_time_status: text, watch_time_through: text, ...counts },
  })
  .transform(told);

/**
 * All or nothing: a single bad reading removes the series, but the post keeps its other fields.
 */
const readings = z
  .array(z.object({ at: z.string(), views: z.number() }))
  .optional()
  .catch(undefined);
const counted = z
  .object({
    ...{ job_id: z.string().min(1), title: z.string().catch(''), status: z.string(), platform, ...counts },
    ...{ published_at: text, privacy: text, video_url: address, thumbnail_url: address, readings },
  })
  .transform(told);
export const statsList = z
  .object({
    status: z.string().catch('ok'),
    posts: z
      .array(z.unknown())
      .catch([])
      .transform((all) => all.flatMap((one) => counted.safeParse(one).data ?? [])),
    truncated: yes,
  })
  .transform(told);

const day = z
  .object({ date: z.string(), views: number, likes: number, comments: number, watch_time_minutes: number })
  .transform(told);
/**
 * A day without a date empties the whole list, unlike a bad post, which is left out by itself.
 */
const days = z.array(day).catch([]);
export const overview = z.object({ status: z.string().catch('ready'), days });
export const insights = z
  .object({
    ...{ status: z.string(), days, through: text },
    retention: z
      .array(z.object({ at: z.number(), share: z.number() }))
      .optional()
      .catch(undefined),
    sources: z
      .array(z.object({ source: z.string(), views: z.number() }))
      .optional()
      .catch(undefined),
    ...{ average_view_duration_seconds: number, average_view_percentage: number },
  })
  .transform(told);
