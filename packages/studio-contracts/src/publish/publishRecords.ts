import type { Folder, Seconds } from '../units.ts';
import type { JobStage } from './jobStage.ts';

export const publishPlatforms = ['youtube', 'instagram', 'linkedin'] as const;
export type PublishPlatform = (typeof publishPlatforms)[number];

/** Told from an answer by `error_code`. */
export interface PublishFailure {
  error_code: string;
  /** The HTTP status that the service answered; 0: nothing reached it, or it was refused here. */
  status: number;
  job?: PublishJob;
  daily_limit?: number;
  waitlist_ahead?: number;
  waitlist_available?: boolean;
}

export const isPublishFailure = (answer: unknown): answer is PublishFailure =>
  typeof answer === 'object' &&
  answer !== null &&
  'error_code' in answer &&
  'status' in answer &&
  !('job_id' in answer);

/** A post as the service tells it. */
export interface PublishJob {
  job_id: string;
  status: string;
  platform?: PublishPlatform;
  title?: string;
  video_id?: string;
  created_at?: string;
  /** 0 to 100. */
  progress_pct?: number;
  error_code?: string;
  scheduled_at?: string;
  published_at?: string;
  /** The day that it stands on. */
  calendar_at?: string;
  account_name?: string;
  /** "Public", "unlisted" and the like, as the platform names it. */
  visibility?: string;
  /** Whether its account can still be posted to. */
  account_status?: string;
  failure_acknowledged_at?: string;
  /** The post itself. */
  url?: string;
  thumbnail_url?: string;
  options?: { not_launched?: boolean; [detail: string]: unknown };
  /** The project it was made of, where that is on this computer. */
  projectPath?: Folder;
}

export interface PublishConnection {
  connected: boolean;
  channelTitle?: string;
  canReadStats?: boolean;
  expiresAt?: string;
}

export interface PublishStatus {
  enabled: true;
  /** The channel takes no more films today. */
  quota_full?: boolean;
  resets_at?: string;
  connection: PublishConnection;
  offered: PublishPlatform[];
  /** Of the platforms beside YouTube. */
  connections?: Partial<Record<PublishPlatform, PublishConnection>>;
  features?: { actions: boolean; schedule: boolean; covers: boolean; drafts: boolean };
  lastJob?: PublishJob;
  lastJobs?: Partial<Record<PublishPlatform, PublishJob>>;
  /** "0:00 Beginning" and so on, for the description. */
  chapterLines?: string[];
  /** Length of the film that would go out; none while there is no fresh export. */
  seconds?: Seconds;
  publishing?: PublishRun;
}

export type PublishStage = 'uploading' | JobStage;

export interface PublishRun {
  projectPath: Folder;
  platform: PublishPlatform;
  stage: PublishStage;
  job?: PublishJob;
}

export interface PublishProgress extends PublishRun, Partial<Omit<PublishFailure, 'job'>> {
  runId: string;
  step?: 'preparing' | 'uploading' | 'submitting';
  /** Bytes. */
  sent?: number;
  total?: number;
}
