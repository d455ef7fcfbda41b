import { videoPrice } from '@vantora/studio-contracts/making/prices.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readJob, type ReperformJob } from './job.ts';
import { takeSeconds } from './leakTest.ts';

/** Of one take, in credits of the plan. */
const takeCredits = ({ ask: { references, resolution } }: ReperformJob): number =>
  videoPrice({ duration: takeSeconds, references, reference_videos: ['guide'], resolution })?.amount ?? 0;

/** The most that it can still cost: every piece may want as many takes as were allowed. */
export async function reperformCredits(project: Folder, id: string): Promise<number | undefined> {
  const job = await readJob(project, id).catch(() => undefined);
  if (!job || job.done) return undefined;
  const left = job.pieces.reduce(
    (sum, { pick, takes }) =>
      sum + (pick ? 0 : Math.max(0, job.ask.takes - takes.filter(({ failed }) => !failed).length)),
    0,
  );
  return left * takeCredits(job);
}
