import type { Seconds } from '../units.ts';
import type { PublishPlatform } from './publishRecords.ts';

/** What the service counts of posts. What it does not count is missing. Times are in ISO form. */

export interface PostCounts {
  view_count?: number;
  like_count?: number;
  comment_count?: number;
  share_count?: number;
  watch_time_minutes?: number;
  updated_at?: string;
}

export interface CountedPost extends PostCounts {
  job_id: string;
  title: string;
  /** "ok", "video_removed", or why there are no numbers. */
  status: string;
  platform?: PublishPlatform;
  published_at?: string;
  privacy?: string;
  video_url?: string;
  thumbnail_url?: string;
  /** Earlier counts. */
  readings?: { at: string; views: number }[];
}

export interface CountedPosts {
  status: string;
  posts: CountedPost[];
  /** There are more than these. */
  truncated?: boolean;
}

/** Of one post, for the calendar. */
export interface PostStats extends PostCounts {
  status: string;
  refresh?: string;
  avg_watch_time_ms?: number;
  watch_time_status?: string;
  watch_time_through?: string;
}

export const insightMetrics = ['views', 'likes', 'comments', 'watch_time_minutes'] as const;
export type InsightMetric = (typeof insightMetrics)[number];

export type InsightDay = { date: string } & Partial<Record<InsightMetric, number>>;

export interface Overview {
  /** "ready", "pending", "unavailable" or "reconnect_required". */
  status: string;
  days: InsightDay[];
}

export interface VideoInsights extends Overview {
  through?: string;
  /** How many still watch, from 0 to 1, along the film. */
  retention?: { at: number; share: number }[];
  sources?: { source: string; views: number }[];
  average_view_duration_seconds?: Seconds;
  average_view_percentage?: number;
}
