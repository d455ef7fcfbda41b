/*
 * Gets the words of a lined-up session written down, keeps them in the project and works out who
 * said them. They are written when asked for, or by themselves once recordings have come in; both
 * ways go through the same function, which stores the words, shares them with the sounds of the
 * film and then looks for the speakers. The status of the podcast is extended from here with what
 * was found or why there is nothing. The last problem of each project, and which recordings were
 * already tried unasked, are held in memory only.
 */
import { introductionsIn } from '@vantora/podcast/people/introductions.ts';
import { readVoices } from '@vantora/podcast/people/linkVoices.ts';
import { mostPeople } from '@vantora/podcast/people/nameCameras.ts';
import { seatsFromTurns, turnsFromWords } from '@vantora/podcast/people/seatsOfTurns.ts';
import { seatWords } from '@vantora/podcast/people/seatWords.ts';
import { keptCameraSound, voicesOfSession } from '@vantora/podcast/people/sessionVoices.ts';
import { records, soundCopy } from '@vantora/podcast/projectPaths.ts';
import { readCameraRecord } from '@vantora/podcast/session/cameraRecord.ts';
import { readSessionWords, sessionKey, type SessionWords } from '@vantora/podcast/words/sessionWords.ts';
import { WordsRefusal, writeDownSession } from '@vantora/podcast/words/writeDown.ts';
import { sidecarOf } from '@vantora/words/sidecar.ts';
import type { PodcastNeed, PodcastProgress } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';
import { transcriptsOf } from '../words/transcriptService.ts';
import { podcastOf } from './podcastService.ts';
import { intakeOf } from './sessionIntake.ts';
import { sessionsOf } from './sessionService.ts';

interface Run {
  signal: AbortSignal;
  report: (progress: PodcastProgress) => void;
}

const notWritten = 'The words of this recording could not be written down. Try again; what is done so far is kept.';

/** What is said in recordings that are lined up. */
export const sessionWordsOf = oncePerApp((host: Host) => {
  const podcast = podcastOf(host);
  const sessions = sessionsOf(host);
  const transcripts = transcriptsOf(host);
  const { histories } = studioOf(host);
  /** By project: why the last try gave no words. */
  const problems = new Map<string, { key: string; error: string; need?: PodcastNeed | undefined }>();

  // Introductions are searched for once per words object, although the status may be asked for
  // often. The entry goes when the words themselves are let go.
  const introduced = new WeakMap<Readonly<SessionWords>, ReturnType<typeof introductionsIn>>();

  podcast.addFields(async (project, cameras) => {
    const said = await readSessionWords(project, cameras);
    // Words that exist come before any problem, so an old error is not shown beside them.
    if (said) {
      if (!introduced.has(said)) introduced.set(said, introductionsIn(said.words));
      return { transcript: true, introductions: introduced.get(said)! };
    }
    const problem = problems.get(pathKey(project));
    // A problem belongs to the recordings it arose from. Once the cameras are lined up differently
    // the key differs, and the old error is no longer told; no problem at all ends here too.
    if (problem?.key !== sessionKey(cameras)) return {};
    return { transcribeError: problem.error, ...(problem.need && { transcribeNeed: problem.need }) };
  });

  async function writeDown(project: Folder, cameras: CameraRecord, { report, signal }: Run): Promise<SessionWords> {
    // Cleared at the start, so that the status does not show the last error while a new try is
    // running.
    problems.delete(pathKey(project));
    try {
      // Undefined when the recordings are away or were not chosen for this project. The work still
      // starts, since the sound copies are inside the project.
      const originals = await sessions.originalsOf(project, cameras);
      const srcOf = (rel: string) => soundCopy(cameras, rel);
      const words = await writeDownSession(project, {
        ...{ cameras, originals, srcOf, report, signal },
        pathOf: (rel) => join(project, srcOf(rel)),
        recognise: transcripts.recognise,
      });
      // An empty result is given back but not stored here, shared or searched for speakers.
      if (words.words.length > 0) {
        // Nobody takes back what was said: it is no step of the history.
        await histories.amend(project, [records.words], () => writeJsonInside(project, records.words, words));
        // Comes after the record is stored and is part of the try: if it fails, the whole attempt
        // is reported as failed although the words are kept.
        await share(project, cameras, words);
        // The page asks whose voice is whose before there is an episode.
        await whoSays(project, cameras, words, signal).catch((failure: unknown) => {
          // A failed search for speakers is only noted, as the words are complete without it, but
          // a stop must still end the run.
          signal.throwIfAborted();
          noteError(failure, 'seatWords');
        });
      }
      return words;
    } catch (failure) {
      // A stop by the person is no problem to remember, so it leaves without an entry.
      if (signal.aborted) throw failure;
      const key = sessionKey(cameras);
      // A refusal is written for the person and is shown as it is, with what is needed to go on if
      // it says so. Any other failure is noted for the reports, and the person reads the general
      // sentence instead.
      if (isRefusal(failure)) {
        const need = failure instanceof WordsRefusal ? failure.need : undefined;
        problems.set(pathKey(project), { key, error: failure.message, need });
        throw failure;
      }
      noteError(failure, 'writeDownSession');
      problems.set(pathKey(project), { key, error: notWritten });
      throw new Refusal(notWritten);
    }
  }

  /** Gives the sounds that the film plays their words: the Script, its cuts and the captions find them there. */
  async function share(project: Folder, cameras: CameraRecord, { engine, words }: SessionWords): Promise<void> {
    const { session } = cameras.analysis;
    for (const { rel, start } of session.audio) {
      const src = soundCopy(cameras, rel);
      // Only words that came from this sound and have an id are shared. The seat is tested by its
      // type, because seat 0 is a person and a plain truth test would drop it.
      const own = words.flatMap(({ src: from, seat, id, text, start: at, end, speaker }): TranscriptWord[] =>
        from === src && id !== undefined
          ? [{ id, text, start: at, end, ...(speaker && { speaker }), ...(typeof seat === 'number' && { seat }) }]
          : [],
      );
      // The sound counts from where it begins to the end of the session: starting at 12 in a
      // session of 3600 seconds, it lasts 3588.
      const clips = [{ src, start, duration: session.duration - start }];
      // As little anybody's step as the words themselves.
      await histories.amend(project, [sidecarOf(src)], () =>
        transcripts.known.shareOut(project, { clips, words: own, model: engine }),
      );
    }
  }

  /** Who says each word, and who speaks when. */
  async function whoSays(
    project: Folder,
    cameras: CameraRecord,
    { words }: Readonly<SessionWords>,
    signal: AbortSignal,
  ) {
    const heard = await sessions.speakerTurns(project, cameras, signal);
    // Seats from mostPeople upwards are left out. If no turn remains, the voices are used as if
    // there were no microphones.
    const turns = heard?.filter(({ seat }) => seat < mostPeople);
    // A microphone tells whose words they are, so nobody has to be asked.
    if (turns?.length) return { words: seatsFromTurns(words, turns), turns, asksWhose: false };
    // Without usable microphones it goes by the sound of the cameras and by the voices.
    const sounds = await keptCameraSound(project, cameras, signal);
    const voiceOf = voicesOfSession(project, cameras, words, signal);
    const seated = await seatWords(project, { cameras, words, sounds, voiceOf });
    // The other way round from above: here the words get their seats first, and the turns follow
    // from them.
    return { ...seated, turns: turnsFromWords(seated.words) };
  }

  podcast.addFields(async (project, cameras) => {
    // Null or undefined until voices have been looked for, which adds nothing to the status.
    const found = await readVoices(project, cameras);
    if (!found) return {};
    const { key, voices } = found;
    // What the person said about the voices holds only for the voices they were asked about. With
    // another key the count and the seconds are still told, but no seats, so they can be asked
    // again.
    const said = cameras.labels?.voices?.key === key ? cameras.labels.voices : undefined;
    const { offCamera, seats } = said ?? {};
    return {
      voices: {
        ...{ count: voices.length, seconds: voices.map(({ seconds }) => seconds) },
        ...(seats && { seats }),
        ...(offCamera && { offCamera }),
      },
    };
  });

  /** Recordings whose words were asked for by themselves, by their key. */
  const asked = new Set<string>();
  intakeOf(host).onLinedUp(async (project: Folder) => {
    const cameras = await readCameraRecord(project);
    const key = cameras && sessionKey(cameras);
    // Nothing is started without a camera record, for recordings already tried, with transcription
    // switched off, or when the words are there.
    if (!key || asked.has(key) || !(await transcripts.isOn()) || (await readSessionWords(project, cameras))) return;
    // Noted before the work begins, so a try that fails is not repeated unasked for the same
    // recordings while the app is open; the person can still ask for it.
    asked.add(key);
    // Nobody waits for this run, so a failure ends in the log. The reason for the page was already
    // kept by writeDown, unless the run could not begin or was stopped.
    await podcast
      .inRun(project, 'transcribe', (run) => writeDown(project, cameras, run))
      .catch((failure: Error) =>
        host.log(`[podcast] the words were not written out by themselves: ${failure.message}`),
      );
  });

  return {
    writeDown,
    share,
    whoSays,
    // Gives the stored words or writes them now, inside the run of the caller: it opens none
    // itself, and progress and stopping go through the one it is given.
    ready: async (project: Folder, cameras: CameraRecord, run: Run): Promise<Readonly<SessionWords>> =>
      (await readSessionWords(project, cameras)) ?? writeDown(project, cameras, run),
  };
});
