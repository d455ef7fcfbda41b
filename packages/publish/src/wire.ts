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
    [Field in keyof Answer]: Exclude<Answer[Field], undefined>;
  };

export const job = z
  .object({
    ...{ job_id: z.string().min(1), status: z.string(), platform, title: text, video_id: text, created_at: text },
    ...{ progress_pct: number, error_code: text, scheduled_at: text, published_at: text, url: address },
    ...{ thumbnail_url: address, acknowledged: yes },
    options: z.object({ not_launched: yes }).transform(told).optional().catch(undefined),
  })
  .transform(told);

/** One that cannot be read does not take the others with it. */
const listed = z
  .array(z.unknown())
  .catch([])
  .transform((all) => all.flatMap((one) => job.safeParse(one).data ?? []));
export const jobs = z.object({ jobs: listed });

export const status = z.object({ quota_full: z.boolean().catch(false), resets_at: text });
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
const limits = z.record(z.string(), limit).optional().catch(undefined);
export const specs = z.object({
  platforms: z.object({ youtube: limits, instagram: limits, linkedin: limits }).catch({}),
});

export const stats = z
  .object({
    ...{ job_id: z.string().min(1), views: number, likes: number, comments: number, shares: number },
    ...{ title: text, platform, published_at: text, thumbnail_url: address },
  })
  .transform(told);
export const statsList = z.object({
  stats: z
    .array(z.unknown())
    .catch([])
    .transform((all) => all.flatMap((one) => stats.safeParse(one).data ?? [])),
});
export const figures = z.record(z.string(), z.unknown());
