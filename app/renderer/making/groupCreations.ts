import type { CreationRow } from '@vantora/studio-contracts/making/creations.ts';

/**
 * The latest first. What is being made has a place for each file to come; of several tries of the same wish that failed
 * the last stands for all, and none where a later one succeeded or is under way.
 */
export function groupCreations(jobs: readonly CreationRow[]) {
  const making: { key: string; job: CreationRow }[] = [];
  const failed: { job: CreationRow; ids: string[] }[] = [];
  const wishes = new Map<string, { job: CreationRow; ids: string[] } | null>();
  for (const job of jobs.toReversed()) {
    const wish = JSON.stringify(job.input);
    if (job.state === 'failed') {
      const later = wishes.get(wish);
      if (later) later.ids.push(job.id);
      // What lacks a payer was told where it was asked for, and the words stand there.
      if (later !== undefined || job.need) continue;
      const group = { job, ids: [job.id] };
      wishes.set(wish, group);
      failed.push(group);
      continue;
    }
    wishes.set(wish, wishes.get(wish) ?? null);
    if (job.state === 'done') continue;
    const count = job.input.kind === 'image' ? (job.input.num_images ?? 1) : 1;
    for (let at = 0; at < count; at++) making.push({ key: at ? `${job.id}:${at}` : job.id, job });
  }
  return { making, failed };
}
