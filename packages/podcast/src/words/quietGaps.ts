import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { binSeconds, levelAt, type LevelBins } from '@vantora/words/sound/levelBins.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';

/** Between two sounds of one word it is quiet for less. */
const shortestGap: Seconds = 0.03;

const gapsFile = z.object({
  schema: z.literal(1),
  files: z.record(z.string(), z.object({ state: z.string(), edges: z.array(z.number()) })),
});

/** Where a recording is quiet, on its own clock. Nothing where that cannot be told from what is said. */
function gapsIn(levels: LevelBins): RecordingSpan[] {
  if (!levels.reliable) return [];
  const gaps: RecordingSpan[] = [];
  let begun = -1;
  for (let bin = 0; bin <= levels.peaks.length; bin += 1) {
    const isQuiet = bin < levels.peaks.length && levelAt(levels, bin) < levels.threshold;
    if (isQuiet && begun < 0) begun = bin;
    if (isQuiet || begun < 0) continue;
    if ((bin - begun) * binSeconds >= shortestGap) gaps.push({ start: begun * binSeconds, end: bin * binSeconds });
    begun = -1;
  }
  return gaps;
}

/** The same for a file of the project. To hear two hours takes ten seconds, so it is done once for each state of the file. */
export async function quietGaps(
  project: Folder,
  src: ProjectPath,
  levelsOf: (project: Folder, src: ProjectPath) => Promise<LevelBins>,
): Promise<RecordingSpan[]> {
  const { mtimeMs, size } = await stat(join(project, src));
  const state = `${size}:${mtimeMs}`;
  const files = (await readRecord(project, records.quiet, gapsFile))?.files ?? {};
  let edges = files[src]?.state === state ? files[src].edges : undefined;
  if (!edges) {
    edges = gapsIn(await levelsOf(project, src)).flatMap(({ start, end }) => [toMs(start), toMs(end)]);
    await writeJsonInside(project, records.quiet, { schema: 1, files: { ...files, [src]: { state, edges } } });
  }
  return Array.from({ length: edges.length / 2 }, (_, at) => ({ start: edges[at * 2]!, end: edges[at * 2 + 1]! }));
}

const toMs = (time: Seconds) => Math.round(time * 1000) / 1000;
