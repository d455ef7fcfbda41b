import { videoPrice } from '@vantora/studio-contracts/making/prices.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { missingTakes, takesOf } from './answers.ts';
import { findFiles } from './findFiles.ts';
import { readJob, type ReperformJob } from './job.ts';
import { takeSeconds } from './leakTest.ts';

/** Of one take, in credits of the plan. */
const takeCredits = ({ ask: { references, resolution } }: ReperformJob): number =>
  videoPrice({ duration: takeSeconds, references, reference_videos: ['guide'], resolution })?.amount ?? 0;

/** What it will still cost, and what it may come to: a piece that goes on showing who was filmed gets twice as many takes. */
export async function reperformCredits(
  project: Folder,
  id: string,
): Promise<{ credits: number; most: number } | undefined> {
  const job = await readJob(project, id).catch(() => undefined);
  if (!job) return undefined;
  // What was thrown away is made again.
  await findFiles(project, job);
  const open = job.done ? [] : job.pieces.filter(({ pick }) => !pick);
  const takes = open.reduce((sum, piece) => sum + missingTakes(piece), 0);
  const most = open.reduce((sum, piece) => sum + Math.max(0, 2 * job.ask.takes - takesOf(piece)), 0);
  const each = takeCredits(job);
  return { credits: (takes || most) * each, most: most * each };
}
