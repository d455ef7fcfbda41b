import type { Seconds } from '../units.ts';
import type { PublishFailure, PublishPlatform } from './publishRecords.ts';

/** A post as the page sends it, in the service's own names. */
export interface PublishForm {
  /** The title of a film, the text of a post, the caption of a reel. */
  title: string;
  description?: string;
  tags?: string[];
  privacy_status?: 'public' | 'unlisted' | 'private';
  made_for_kids?: boolean;
  visibility?: 'PUBLIC' | 'CONNECTIONS';
  /** False: only among the reels. */
  share_to_feed?: boolean;
  /** The frame that is the cover. */
  thumbnail_at_seconds?: Seconds;
  /** None: now. */
  scheduled_at?: string;
}

type Unit = 'code_points' | 'utf8_bytes' | 'utf16';

interface FieldLimit {
  max: number;
  unit?: Unit;
}

/** What the service allows on a platform, by field. */
export type PlatformLimits = Record<string, FieldLimit>;

const builtIn: Record<PublishPlatform, PlatformLimits> = {
  youtube: {
    title: { max: 100, unit: 'code_points' },
    description: { max: 5000, unit: 'utf8_bytes' },
    tags: { max: 500, unit: 'utf16' },
  },
  linkedin: { commentary: { max: 3000, unit: 'code_points' } },
  instagram: { caption: { max: 2200, unit: 'utf16' }, hashtags: { max: 30 }, mentions: { max: 20 } },
};

export const limitsOf = (platform: PublishPlatform, told: PlatformLimits = {}): PlatformLimits =>
  Object.fromEntries(
    Object.entries({ ...builtIn[platform], ...told }).map(([field, limit]) => [
      field,
      { ...builtIn[platform][field], ...limit },
    ]),
  );

export function countIn(text: string, unit: Unit = 'utf16'): number {
  if (unit === 'utf16') return text.length;
  return unit === 'code_points' ? Array.from(text).length : new TextEncoder().encode(text).length;
}

const fits = (text: string, { max, unit }: FieldLimit) => countIn(text, unit) <= max;

/** Nothing that a platform could not keep: control signs, and halves of characters. */
// oxlint-disable-next-line no-control-regex -- they are what is looked for
const unstorable = /[\u0000-\u0008\u000B\u000C\u000E-\u001F\u007F]|\p{Surrogate}/u;
const hashtags = /(?<![\p{L}\p{N}_])#[\p{L}\p{N}_]+/gu;
const mentions = /(?<![\p{L}\p{N}_])@[\p{L}\p{N}_.]+/gu;
const longestPostText = 20_000;

/** Each once, without its "#"; one that has a comma or pointed brackets is none. */
function tidyTags(given: unknown): string[] | undefined {
  if (given === undefined) return [];
  if (!Array.isArray(given) || given.some((tag) => typeof tag !== 'string')) return undefined;
  const tags = (given as string[]).map((tag) => tag.trim().replace(/^#+/, '').replace(/\s+/g, ' ')).filter(Boolean);
  if (tags.some((tag) => /[<>,]/.test(tag) || unstorable.test(tag))) return undefined;
  return tags.filter((tag, at) => tags.findIndex((one) => one.toLowerCase() === tag.toLowerCase()) === at);
}

/** As the platform counts them: with what parts them, and quotes around those of several words. */
export const lengthOfTags = (tags: readonly string[]): number =>
  tags.reduce((sum, tag) => sum + tag.length + (tag.includes(' ') ? 2 : 0), Math.max(0, tags.length - 1));

const refused = (error_code: string): PublishFailure => ({ error_code, status: 0 });

type Given = Record<string, unknown>;
type Checked = Omit<PublishForm, 'scheduled_at' | 'thumbnail_at_seconds'>;

const checks: Record<PublishPlatform, (form: Given, limits: PlatformLimits) => Checked | PublishFailure> = {
  youtube({ description = '', made_for_kids, privacy_status, tags: given, title }, limits) {
    if (typeof title !== 'string' || !title.trim() || /[<>]/.test(title) || unstorable.test(title))
      return refused('invalid_title');
    if (!fits(title.trim(), limits.title!)) return refused('invalid_title');
    if (typeof description !== 'string' || /[<>]/.test(description) || unstorable.test(description))
      return refused('invalid_description');
    if (!fits(description, limits.description!)) return refused('invalid_description');
    const tags = tidyTags(given);
    if (!tags || lengthOfTags(tags) > limits.tags!.max) return refused('invalid_tags');
    if (privacy_status !== 'public' && privacy_status !== 'unlisted' && privacy_status !== 'private')
      return refused('invalid_privacy_status');
    if (typeof made_for_kids !== 'boolean') return refused('made_for_kids_required');
    return { title: title.trim(), description, tags, privacy_status, made_for_kids };
  },
  linkedin({ title, visibility }, limits) {
    const isText = typeof title === 'string' && title.length <= longestPostText && !unstorable.test(title);
    if (!isText || !fits(title, limits.commentary!)) return refused('invalid_title');
    if (visibility !== 'PUBLIC' && visibility !== 'CONNECTIONS') return refused('invalid_privacy_status');
    return { title, visibility };
  },
  instagram({ share_to_feed, title }, limits) {
    if (typeof title !== 'string' || unstorable.test(title) || !fits(title, limits.caption!))
      return refused('invalid_title');
    const has = (pattern: RegExp) => title.match(pattern)?.length ?? 0;
    if (has(hashtags) > limits.hashtags!.max || has(mentions) > limits.mentions!.max) return refused('invalid_title');
    if (typeof share_to_feed !== 'boolean') return refused('invalid_request');
    return { title, share_to_feed };
  },
};

/** The first rule that is broken answers; what is checked holds no other field. The schedule has a check of its own. */
export function checkFields(
  platform: PublishPlatform,
  given: unknown,
  told?: PlatformLimits,
): Omit<PublishForm, 'scheduled_at'> | PublishFailure {
  const form = (typeof given === 'object' && given !== null ? given : {}) as Given;
  const checked = checks[platform](form, limitsOf(platform, told));
  const { thumbnail_at_seconds: cover } = form;
  if ('error_code' in checked || cover === undefined || cover === null) return checked;
  if (typeof cover !== 'number' || !(cover >= 0) || cover === Infinity) return refused('invalid_thumbnail_at_seconds');
  return { ...checked, thumbnail_at_seconds: cover };
}

const soonest = 5 * 60_000;
const latest = 180 * 86_400_000;

/** A time that the service can keep. `until`: when the connection to the platform runs out. */
export function checkSchedule(given: unknown, now: number, until?: string): { scheduled_at?: string } | PublishFailure {
  if (given === undefined || given === null) return {};
  const at = typeof given === 'string' ? Date.parse(given) : Number.NaN;
  if (Number.isNaN(at)) return refused('invalid_scheduled_at');
  if (at < now + soonest) return refused('schedule_too_soon');
  if (at > now + latest) return refused('schedule_too_far');
  if (until !== undefined && at > Date.parse(until)) return refused('connection_expires');
  return { scheduled_at: new Date(at).toISOString() };
}
