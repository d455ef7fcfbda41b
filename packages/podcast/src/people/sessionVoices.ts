/** What tells people apart in a recording without a microphone for each of them. */
import type { RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder, Span } from '@vantora/studio-contracts/units.ts';
import { writeJsonInside } from '@vantora/system/files/insideProject.ts';
import type { VoiceOf } from '@vantora/words/speakers/numberSpeakers.ts';
import { createVoicePrints } from '@vantora/words/speakers/voicePrints.ts';
import { join } from 'node:path';
import { z } from 'zod';
import { cameraCopy, records, soundCopy } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import { type CameraSound, cameraSound } from '../sound/cameraSound.ts';
import { hopSeconds } from '../sound/soloPassage.ts';
import { sessionKey } from '../words/sessionWords.ts';

/**
 * A stored record is only used while its `key` equals that of the session at hand; the levels in
 * it are kept to one decimal.
 */
const soundFile = z.object({
  schema: z.literal(1),
  key: z.string(),
  sounds: z.array(z.object({ camera: z.string(), start: z.number(), hop: z.number(), levels: z.array(z.number()) })),
});

/** How loud it was at each camera. To hear four cameras for two hours takes a minute, so it is done once. */
export async function keptCameraSound(
  project: Folder,
  cameras: CameraRecord,
  signal: AbortSignal,
): Promise<CameraSound[]> {
  const key = sessionKey(cameras);
  const known = await readRecord(project, records.cameraSound, soundFile);
  // Another key means other recordings, so the levels are measured again and the old record is
  // replaced.
  if (known?.key === key) return known.sounds;
  const pathOf = (rel: string) => join(project, cameraCopy(cameras, rel));
  const heard = await cameraSound({ analysis: cameras.analysis, pathOf, hop: hopSeconds, signal });
  // Rounding comes before both storing and returning, so the first call gives the same numbers as
  // later ones: 41.27 becomes 41.3.
  const sounds = heard.map((sound) => ({ ...sound, levels: sound.levels.map((level) => Math.round(level * 10) / 10) }));
  await writeJsonInside(project, records.cameraSound, { schema: 1, key, sounds });
  return sounds;
}

/** Knows voices by the recorder's files; each stretch is heard in the one that has most of it. */
export function voicesOfSession(
  project: Folder,
  cameras: CameraRecord,
  words: readonly RecordedWord[],
  signal: AbortSignal,
): VoiceOf {
  const files = cameras.analysis.session.audio.map(({ rel, start }, at, all) => {
    // A file reaches to where the next one begins, and the last has no end. This needs the files
    // in order of their start.
    const end = all[at + 1]?.start ?? Infinity;
    const src = soundCopy(cameras, rel);
    // An item belongs to the file it starts in, even if it runs on into the next, and its times
    // become those of that file. With files from 0 and 600, 605 to 607 becomes 5 to 7 in the
    // second.
    const inFile = <Item extends Span>(items: readonly Item[]) =>
      items
        .filter((item) => item.start >= start && item.start < end)
        .map((item) => ({ ...item, start: item.start - start, end: item.end - start }));
    const own = inFile(words.map((word) => ({ ...word, chunk: word.chunk ?? 0 })));
    return { inFile, voiceOf: createVoicePrints(join(project, src), own, signal) };
  });
  const lengthOf = (turns: readonly Span[]) => turns.reduce((sum, { start, end }) => sum + end - start, 0);
  return async (turns) => {
    // Turns that begin in other files are left out of the answer. When two files hold equally
    // much, the earlier one is taken, because the sort is stable.
    const [longest] = files
      .map(({ inFile, voiceOf }) => ({ own: inFile(turns), voiceOf }))
      .toSorted((a, b) => lengthOf(b.own) - lengthOf(a.own));
    // Null when there are no files, or when none of the turns begins in one.
    return longest && longest.own.length > 0 ? longest.voiceOf(longest.own) : null;
  };
}
