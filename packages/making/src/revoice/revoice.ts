/*
 * Gives chosen speakers of a recording another voice, with one order for the whole part and local
 * ffmpeg work around it. `revoice` moves the words onto the part's own clock, cuts out its sound
 * and lets `groundOf` judge what lies under the words; only then does it order, and `changeVoice`
 * lets the new voice in during the chosen turns. `hearSpeakers` makes the same cut and judgement
 * without ordering, so that a refusal comes before a voice is chosen. Both work in a temporary
 * folder of their own and remove it however they end.
 */
import type { Payer } from '@vantora/account/paying/payer.ts';
import { abilities } from '@vantora/ffmpeg/abilities.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { HeardSpeaker } from '@vantora/studio-contracts/words/heardSpeaker.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { soundOf } from '@vantora/words/sound/energies.ts';
import { copyFile, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, extname, join } from 'node:path';
import { refuseReference } from '../references/referenceGuard.ts';
import type { Refused } from '../reply.ts';
import { bringOrder, type MakingRoute } from '../orders.ts';
import type { SpeechParts } from '../voices/speech.ts';
import { changeVoice } from './changeVoice.ts';
import { type Ground, groundOf } from './ground.ts';
import { roomTone } from './roomTone.ts';
import { speakersOf } from './speakers.ts';

/** The service takes no more of a recording. */
export const LONGEST: Seconds = 180;

interface RevoiceWish {
  recording: ProjectPath;
  voice_id: string;
  /** Whose words are spoken anew, by their labels; everybody's without it. */
  speakers?: readonly string[] | undefined;
  /**
   * Their times count from the start of the whole recording, also where `played` begins later;
   * `revoice` shifts them itself.
   */
  words: readonly TranscriptWord[];
  /** Only what is played between these; from the start, as far as the service takes it, without it. */
  played?: { start: Seconds; end: Seconds | null } | undefined;
}

export interface RevoiceParts extends Omit<SpeechParts, 'payer'> {
  payer: Payer;
}

export const voiceRoute: MakingRoute = {
  route: paidRoutes.revoice.path,
  timeoutMs: 590_000,
  ending: '.wav',
  endings: ['.wav', '.mp3', '.m4a', '.ogg'],
  links: ({ audio_url }) => (audio_url ? [audio_url] : []),
};
const nobody = 'Nobody speaks in that part of the recording.';
const musicUnder =
  'There is music under these words, or noise that changes, and it would go with the old voice. Choose a recording of the voice alone.';
export const notMade = 'Zentrik could not speak this with the other voice. Try again.';

const waitMs = 590_000;
const pollMs = 2000;
/**
 * The time runs from the first value asked for, not from the call. A generator that has run out
 * stays empty, so each order needs a new one. With waits of 2 seconds, 590 seconds hold at most
 * 295 of them.
 */
export function* pauses(): Generator<number, undefined> {
  for (const end = Date.now() + waitMs; Date.now() < end;) yield pollMs;
}

/**
 * Makes a video in which people speak with another voice, and all else is heard as before. Under their words that is what
 * the room sounds like in their pauses. Nothing here can take voices out of music, so a recording that has some there is
 * refused before anything is paid.
 */
export async function revoice(
  project: Folder,
  { played = { start: 0, end: null }, recording, speakers, voice_id, words }: RevoiceWish,
  { importFile, keepWords, pausesMs, payer, serviceAddress }: RevoiceParts,
  signal: AbortSignal,
): Promise<{ path: ProjectPath; seconds: Seconds; ofSeconds: Seconds } | Refused> {
  const file = await insideProject(project, recording);
  await refuseReference(project, recording);
  const { audio, seconds: whole } = await probe(file, signal);
  if (!audio || !whole) return { answer: 'This video has no sound.' };
  const { start } = played;
  // The shortest of three: what is played, what is left of the recording, and what the service
  // takes. Of 200 seconds played from 10 to the end, 190 are left and 180 are used.
  const seconds = Math.min((played.end ?? whole) - start, whole - start, LONGEST);
  // With a start of 2.5, a word from 2.4 to 2.8 becomes one from 0 to 0.3, and a word that ends at
  // 2.5 drops out.
  const inPart = words
    .filter((word) => word.end > start)
    .map((word) => ({ ...word, start: Math.max(0, word.start - start), end: word.end - start }));
  const all = speakersOf(inPart, seconds);
  // An empty list of speakers chooses nobody and ends in the answer below; only a missing one
  // chooses everybody. `flatMap` leaves the turns grouped by speaker, so they are sorted by time
  // again.
  const turns = all
    .filter(({ labels }) => !speakers || labels.some((label) => speakers.includes(label)))
    .flatMap((speaker) => speaker.turns)
    .toSorted((one, other) => one.start - other.start);
  if (turns.length === 0) return { answer: nobody };

  const work = await mkdtemp(join(tmpdir(), 'vantora-revoice-'));
  const sound = join(work, 'sound.wav');
  try {
    await copySound(file, { start, seconds, signal }, sound);
    // Everybody's turns are given, not just the chosen ones: the speech of the others would
    // otherwise count as a pause and be taken for the sound of the room.
    const ground = await groundOf(
      sound,
      all.flatMap((speaker) => speaker.turns),
      signal,
    );
    if (!ground.isEven) return { answer: `${musicUnder} Nothing was charged.` };

    // The key holds the file's hash, the part and the voice, but not the speakers. The service
    // gets the whole part whoever is chosen, so another choice of speakers can use the same order.
    const made = await bringOrder(
      project,
      {
        key: JSON.stringify(['re-voiced', await hashFile(file), start, seconds, voice_id]),
        from: voiceRoute,
        fetchedAnew: true,
        name: () => 'new-voice',
        body: async () => ({ voice_id, audio: await asSent(sound, ground, signal) }),
      },
      payer,
      {
        ...{ serviceAddress, pausesMs, signal, between: pauses() },
        // Takes the place of the outer `importFile` for this order: the bare voice goes to the
        // temporary folder, and only the finished film is brought into the project.
        async importFile(voice, name) {
          await copyFile(voice, join(work, name));
          return join(work, name);
        },
      },
    );
    if (made.state !== 'done') return { answer: made.message ?? notMade, ...(made.need && { need: made.need }) };

    // No pauses can be left here only where the ground is too faint to be missed; a loud one
    // without enough of them was refused above.
    const tone = ground.pauses.length > 0 ? await roomTone(sound, ground.pauses, signal) : undefined;
    await changeVoice(file, made.files[0]!.path, { start, seconds, tone, turns, work, signal });
    const name = `${basename(recording, extname(recording))} (new voice).mp4`;
    const path = await importFile(project, join(work, 'film.mp4'), name, signal);
    // The same words at the same times: nobody has to listen for them again.
    const said = inPart.filter(({ end }) => end <= seconds).map(({ id: _, ...word }) => word);
    // A word that the cut goes through is left out: with 1.7 seconds, one from 1.6 to 1.8 is not
    // kept. This follows the import because it needs the new path.
    await keepWords(project, path, said);
    return { path, seconds, ofSeconds: whole };
  } finally {
    await rm(work, { recursive: true, force: true });
  }
}

async function copySound(
  file: string,
  { seconds, signal, start }: { start: Seconds; seconds: Seconds; signal: AbortSignal },
  output: string,
) {
  const from = start > 0 ? ['-ss', String(start)] : [];
  await runFfmpeg([...soundOf([file], ...from), '-ac', '2', '-ar', '48000', '-t', String(seconds), output], { signal });
}

/**
 * Who speaks in the part of a recording that can have another voice. Where it cannot: why, so that nobody chooses a voice
 * for nothing.
 */
export async function hearSpeakers(
  project: Folder,
  recording: ProjectPath,
  words: readonly TranscriptWord[],
  signal: AbortSignal,
): Promise<{ speakers: HeardSpeaker[] } | { refused: string }> {
  const speakers = speakersOf(words, LONGEST);
  if (speakers.length === 0) return { refused: nobody };
  const work = await mkdtemp(join(tmpdir(), 'vantora-revoice-'));
  try {
    const sound = join(work, 'sound.wav');
    // A shorter recording simply ends before the 180 seconds are full, so its length need not be
    // known first.
    await copySound(await insideProject(project, recording), { start: 0, seconds: LONGEST, signal }, sound);
    const turns = speakers.flatMap((speaker) => speaker.turns);
    if (!(await groundOf(sound, turns, signal)).isEven) return { refused: musicUnder };
  } finally {
    await rm(work, { recursive: true, force: true });
  }
  return { speakers: speakers.map(({ turns: _, ...speaker }) => speaker) };
}

async function asSent(sound: string, { isLoud }: Ground, signal: AbortSignal) {
  // Whether `afftdn` is there depends on the ffmpeg in use; without it the sound is sent with its
  // room.
  const { filters } = await abilities();
  // The new voice shall not bring the room along.
  const clean = isLoud && filters.has('afftdn') ? ['-af', 'afftdn=nr=20:tn=1'] : [];
  // At 128 kbit/s the longest part comes to about 2.9 MB, and to about 3.8 MB as base64.
  const coding = ['-ac', '1', '-b:a', '128k', '-f', 'mp3', 'pipe:1'];
  const { output } = await runFfmpeg([...fileInput(sound), ...clean, ...coding], { signal });
  return { type: 'base64', media_type: 'audio/mpeg', data: output.toString('base64') };
}
