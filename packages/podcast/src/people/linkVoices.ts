/** The voices of one sound that all cameras share, over all parts of the recording. */
import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { numberSpeakers, type VoiceOf } from '@vantora/words/speakers/numberSpeakers.ts';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import { sessionKey } from '../words/sessionWords.ts';
import { turnsFromWords } from './seatsOfTurns.ts';

/** Who says less is no guest: somebody who came in, or a slip of the recogniser. */
const leastSpoken: Seconds = 8;
const fewestAsked = 2;
/**
 * Likeness to the best match. Under 0.4 a voice is like nobody, which is no doubt either; from 0.6
 * it is certain, unless the second best comes closer than 0.15.
 */
const doubtfulFrom = 0.4;
const sure = 0.6;
const clearBy = 0.15;

/**
 * The best match, then the second best, or null where there is none.
 */
const likeness = z.tuple([z.number(), z.number().nullable()]);
const voicesFile = z.object({
  schema: z.literal(1),
  key: z.string(),
  recording: z.string(),
  /** By part and voice, "0:speaker_1". */
  labels: z.record(z.string(), z.number()),
  closest: z.record(z.string(), likeness),
  voices: z.array(
    z.object({ seconds: z.number().catch(0), sample: z.tuple([z.number(), z.number()]).nullable().catch(null) }),
  ),
});
type VoicesFile = z.infer<typeof voicesFile>;

export interface LinkedVoices extends Pick<VoicesFile, 'key' | 'labels' | 'closest' | 'voices'> {
  /** False: the answer could not be written down, and is made anew next time. */
  kept: boolean;
  /** They were not known before. */
  isNew: boolean;
}

export const voiceName = ({ chunk = 0, speaker }: RecordedWord): string => `${chunk}:${speaker}`;

/**
 * Made from the voice names in the order of the words and nothing else: corrected text or times
 * keep the key, while a word more or another speaker changes it.
 */
const keyOf = (words: readonly RecordedWord[]) => contentHash(words.map(voiceName).join('\n')).slice(0, 16);

const readFile = (project: Folder) => readRecord(project, records.voices, voicesFile);

export const forgetVoices = (project: Folder): Promise<void> => removeInside(project, records.voices);

/** For the page, which asks whose they are; nothing for a voice alone. */
export async function readVoices(
  project: Folder,
  cameras: Pick<CameraRecord, 'analysis'>,
): Promise<Pick<VoicesFile, 'key' | 'voices'> | null> {
  const file = await readFile(project);
  // A file that was written for another recording is passed over as if there were none.
  const isAsked = file?.recording === sessionKey(cameras) && file.voices.length >= fewestAsked;
  return isAsked ? { key: file.key, voices: file.voices } : null;
}

/** Numbers the voices, those of the people who talk first. A sentence where they cannot be told. */
export async function matchVoices(
  project: Folder,
  cameras: Pick<CameraRecord, 'analysis'>,
  words: readonly RecordedWord[],
  voiceOf: VoiceOf,
): Promise<LinkedVoices | { note: string }> {
  const [key, recording] = [keyOf(words), sessionKey(cameras)];
  const known = await readFile(project);
  // Both have to match. The voices then keep their numbers, and `numberSpeakers` is not run again.
  if (known?.key === key && known.recording === recording) return { ...known, kept: true, isNew: false };

  // Seats from an earlier run are cleared, and a missing chunk becomes 0, the same as in
  // `voiceName`, so that the labels written below are found again.
  const heard = words.map((word) => ({ ...word, seat: undefined, chunk: word.chunk ?? 0 }));
  const numbered = await numberSpeakers(heard, voiceOf);
  if (numbered.note !== undefined) return { note: numbered.note };
  const turns = turnsFromWords(numbered.words);
  const spoken = new Map<number, { seconds: Seconds; sample: [Seconds, Seconds] }>();
  for (const { seat, start, end } of turns) {
    // The sample is the voice's longest turn. It begins as an empty span, which the first turn of
    // any length replaces; of equal turns the earlier stays.
    const voice = spoken.get(seat) ?? { seconds: 0, sample: [start, start] };
    const isLongest = end - start > voice.sample[1] - voice.sample[0];
    spoken.set(seat, { seconds: voice.seconds + end - start, sample: isLongest ? [start, end] : voice.sample });
  }
  const inOrder = [...spoken].toSorted(([a], [b]) => a - b);
  const people = inOrder.filter(([, { seconds }]) => seconds >= leastSpoken);
  // Whoever spoke for at least 8 seconds is numbered first, so that a number below `voices.length`
  // is also the place in `voices`. If seats 0, 1 and 2 spoke for 3, 20 and 9 seconds, seat 1
  // becomes 0, seat 2 becomes 1 and seat 0 becomes 2, and `voices` has two entries.
  const numbers = new Map(
    [...people, ...inOrder.filter((one) => !people.includes(one))].map(([seat], number) => [seat, number]),
  );
  const file: VoicesFile = {
    ...{ schema: 1, key, recording },
    labels: Object.fromEntries(
      numbered.words.flatMap((word) => (word.seat === undefined ? [] : [[voiceName(word), numbers.get(word.seat)!]])),
    ),
    closest: Object.fromEntries(
      numbered.closest.map(({ best, chunk, label, second }) => [`${chunk}:${label}`, [best, second] as const]),
    ) as VoicesFile['closest'],
    voices: people.map(([, voice]) => voice),
  };
  // A failed write is noted and not thrown: the caller still gets the numbers, with `kept` false.
  const kept = await writeJsonInside(project, records.voices, file).then(
    () => true,
    (failure: unknown) => {
      noteError(failure, 'keepVoices');
      return false;
    },
  );
  return { ...file, kept, isNew: true };
}

/** Where it is not certain whose voice it is. */
export function unsureStretches(words: readonly RecordedWord[], closest: LinkedVoices['closest']): RecordingSpan[] {
  // 0.5 is doubtful by itself, and 0.9 is when the second best has 0.8, as they are only 0.1
  // apart. 0.9 beside 0.2 is not.
  const doubtful = Object.entries(closest).filter(
    ([, [best, second]]) => best >= doubtfulFrom && (best < sure || (second !== null && best - second < clearBy)),
  );
  const spans = doubtful.flatMap(([voice]) => {
    const own = words.filter((word) => voiceName(word) === voice);
    const seconds = own.reduce((sum, { start, end }) => sum + end - start, 0);
    // The limit also rules out a voice without words, so the first and the last word exist here.
    // The span runs from one to the other, with whatever others say in between.
    return seconds >= leastSpoken ? [{ start: own[0]!.start, end: own.at(-1)!.end }] : [];
  });
  const joined: RecordingSpan[] = [];
  // Only the last joined span is looked at, which is enough because they come sorted by start: 0
  // to 10, 5 to 20 and 30 to 40 become 0 to 20 and 30 to 40.
  for (const span of spans.toSorted((a, b) => a.start - b.start)) {
    const last = joined.at(-1);
    if (last && span.start <= last.end) last.end = Math.max(last.end, span.end);
    else joined.push({ ...span });
  }
  return joined;
}
