/*
 * Finds the laughs of a whole session and keeps them in the project. The sound copies are measured
 * and laid on one timeline of levels, which findLaughs then searches between the words. The
 * working copies must therefore exist before this is called, unless a kept result has the same
 * key.
 */
import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { mixEnergies } from '@vantora/words/sound/energies.ts';
import { join } from 'node:path';
import { z } from 'zod';
import { records, soundCopy } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import { type SessionWords, sessionKey } from '../words/sessionWords.ts';
import { findLaughs, laughHop } from './findLaughs.ts';

const sampleRate = 16_000;
/**
 * A logarithm of energy, about 1e-9. It fills the timeline wherever no audio file reaches.
 */
const faintest = -20.7;

const laughsFile = z.object({
  schema: z.literal(1),
  key: z.string(),
  laughs: z.array(z.object({ start: z.number(), end: z.number() })),
});

/** Where people laugh in a recording. To hear two hours takes half a minute, so it is done once for each. */
export async function sessionLaughs(
  project: Folder,
  cameras: CameraRecord,
  { words }: Pick<SessionWords, 'words'>,
  signal?: AbortSignal,
): Promise<RecordingSpan[]> {
  // The words decide where laughs are sought, so their number is part of the key. The file holds a
  // single result, and another key replaces it.
  const key = `${sessionKey(cameras)} ${words.length}`;
  const known = await readRecord(project, records.laughs, laughsFile);
  if (known?.key === key) return known.laughs;
  const { audio, duration } = cameras.analysis.session;
  // Two hours at 0.02 seconds make 360,000 values.
  const levels = new Float32Array(Math.ceil(duration / laughHop)).fill(faintest);
  for (const { rel, start } of audio) {
    const file = join(project, soundCopy(cameras, rel));
    const { energies } = await mixEnergies([file], [sampleRate * laughHop], { sr: sampleRate, signal });
    // A file that starts at 12.5 seconds begins at index 625. Where files overlap the louder value
    // stays, and values past the session's end are dropped.
    const first = Math.round(start / laughHop);
    for (const [at, level] of energies[0]!.entries())
      if (first + at < levels.length) levels[first + at] = Math.max(levels[first + at]!, level);
  }
  const laughs = findLaughs(levels, words);
  // An empty list is kept as well, so a recording without laughs isn't measured again.
  await writeJsonInside(project, records.laughs, { schema: 1, key, laughs });
  return laughs;
}
