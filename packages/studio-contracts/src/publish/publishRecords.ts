import type { Folder } from '../units.ts';

export type PublishPlatform = 'youtube' | 'instagram' | 'linkedin';

/** Told from an answer by `error_code`. */
export interface PublishFailure {
  error_code: string;
  /** The HTTP status that the service answered; 0: nothing reached it. */
  status: number;
  job?: PublishJob;
  daily_limit?: number;
  waitlist_ahead?: number;
  waitlist_available?: boolean;
}

export interface PublishJob {
  job_id: string;
  status: string;
  /** 0 to 100. */
  progress_pct?: number;
  error_code?: string;
  scheduled_at?: string;
  options?: { not_launched?: boolean; [detail: string]: unknown };
  [detail: string]: unknown;
}

export interface PublishConnection {
  connected: boolean;
  channelTitle?: string;
  canReadStats?: boolean;
  expiresAt?: string;
}

export interface PublishStatus {
  enabled: true;
  quota_full?: boolean;
  resets_at?: string;
  connection: PublishConnection;
  offered: PublishPlatform[];
  connections?: Partial<Record<PublishPlatform, PublishConnection>>;
  features?: { actions: boolean; schedule: boolean; covers: boolean; drafts: boolean };
  lastJob?: PublishJob;
  lastJobs?: Partial<Record<PublishPlatform, PublishJob>>;
  chapterLines?: string[];
  publishing?: PublishRun;
}

export interface PublishRun {
  projectPath: Folder;
  platform: PublishPlatform;
  stage: string;
  job?: PublishJob;
}

export interface PublishProgress extends PublishRun {
  runId: string;
  step?: string;
  /** Bytes. */
  sent?: number;
  total?: number;
  error_code?: string;
}
