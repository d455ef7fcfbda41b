import type { RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { Seating } from '@vantora/studio-contracts/podcast/episode.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { VoiceOf } from '@vantora/words/speakers/numberSpeakers.ts';
import type { CameraSound } from '../sound/cameraSound.ts';
import { seatsFromLevels, seatSpread } from './cameraVoices.ts';
import { forgetVoices, matchVoices, unsureStretches, voiceName } from './linkVoices.ts';
import { mostPeople } from './nameCameras.ts';
import { turnsFromWords } from './seatsOfTurns.ts';

/** Decibels: with less between them, the cameras hear everybody alike. */
const telling = 3;

interface SeatingParts {
  cameras: CameraRecord;
  words: readonly RecordedWord[];
  /** What the cameras have heard. */
  sounds: readonly CameraSound[];
  voiceOf: VoiceOf;
}

interface SeatedWords {
  words: readonly RecordedWord[];
  seating?: Seating;
  /** The voices were told apart just now, and nobody has been asked whose they are. */
  asksWhose: boolean;
}

/** Who says each word of a recording that has no microphone for each person. */
export async function seatWords(
  project: Folder,
  { cameras, sounds, voiceOf, words }: SeatingParts,
): Promise<SeatedWords> {
  if (words.every(({ speaker }) => speaker === undefined)) return { words, asksWhose: false };
  const { labels } = cameras;
  const wide = labels?.wide ?? null;
  const faceSeats = new Map(
    (labels?.labels ?? []).flatMap(({ camera, seat }) => (seat === null ? [] : [[camera, seat] as const])),
  );
  const heard = { sounds, wide, faceSeats };
  /** Nobody is asked any more whose the voices are. */
  const byLevels = async () => {
    await forgetVoices(project);
    return seatsFromLevels({ ...heard, words }).map(atTheTable);
  };

  // One part names each voice once; in it the cameras show whether they can tell voices apart.
  const part = words.filter((word) => (word.chunk ?? 0) === (words[0]!.chunk ?? 0) && word.speaker !== undefined);
  const speakers = [...new Set(part.map(({ speaker }) => speaker))];
  const turns = turnsFromWords(part.map((word) => ({ ...word, seat: speakers.indexOf(word.speaker) })));
  if ((seatSpread({ ...heard, turns }) ?? 0) >= telling)
    return { words: await byLevels(), seating: { by: 'cameras' }, asksWhose: false };

  const linked = await matchVoices(project, cameras, words, voiceOf);
  if ('note' in linked)
    return { words: await byLevels(), seating: { by: 'one-mix', linked: false, note: linked.note }, asksWhose: false };
  const said = labels?.voices?.key === linked.key ? labels.voices.seats : undefined;
  const seatOf = (voice: number | undefined) => (voice === undefined ? null : said ? (said[voice] ?? null) : voice);
  const unsure = unsureStretches(words, linked.closest);
  return {
    words: words.map((word) => atTheTable({ ...word, seat: seatOf(linked.labels[voiceName(word)]) })),
    seating: {
      ...{ by: 'one-mix', linked: true, voices: linked.voices.length, answered: said !== undefined },
      ...(said && { seats: said }),
      ...(unsure.length > 0 && { unsure }),
      ...(!linked.kept && { kept: false }),
    },
    asksWhose: linked.isNew && !said && linked.voices.length > 1 && faceSeats.size > 1,
  };
}

/** Noise and passers-by are heard as voices too: there are more of them than people can sit at the table. */
const atTheTable = (word: RecordedWord): RecordedWord =>
  typeof word.seat === 'number' && word.seat >= mostPeople ? { ...word, seat: null } : word;
