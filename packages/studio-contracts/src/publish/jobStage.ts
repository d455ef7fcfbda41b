/** Where a post stands; one mapping for the main process and the pages. */
export type JobStage = 'screening' | 'posting' | 'scheduled' | 'done' | 'failed';

const stages: Record<string, JobStage> = {
  queued: 'posting',
  pending: 'posting',
  screening: 'screening',
  checking: 'screening',
  held: 'screening',
  publishing: 'posting',
  processing: 'posting',
  uploading: 'posting',
  scheduled: 'scheduled',
  published: 'done',
  done: 'done',
  completed: 'done',
  failed: 'failed',
  canceled: 'failed',
  deleted: 'failed',
};

/** A word that is not known is one more step on the way. */
export const stageOf = ({ status }: { status: string }): JobStage => stages[status] ?? 'posting';

export const hasEnded = (job: { status: string }): boolean => ['scheduled', 'done', 'failed'].includes(stageOf(job));
