/*
 * Builds the one transcription service of the app and decides who does the hearing. `recognise`
 * tries the account first and then this computer, and both the automatic transcripts and the
 * agents go through it. The store, the hashes and the speech media in `parts` are shared by
 * transcripts, corrections, known words and pages, so all of them work on the same state. Whether
 * a recording is transcribed without being asked for depends on the person's setting and on where
 * the project came from.
 */
import { heldAs } from '@vantora/projects/projectHolds.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { TranscriptFailure } from '@vantora/studio-contracts/words/transcriptList.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { createCorrections } from '@vantora/words/corrections.ts';
import { createKnownWords } from '@vantora/words/knownWords.ts';
import { createPageTranscripts } from '@vantora/words/pageTranscripts.ts';
import { createRecordingHashes } from '@vantora/words/recordingHashes.ts';
import { createMusicTest } from '@vantora/words/sound/musicTest.ts';
import { createSpeechMedia } from '@vantora/words/speechMedia.ts';
import { canHearHere, recogniseHere } from '@vantora/words/speech/recogniseHere.ts';
import { type Listening, recogniseSpeech } from '@vantora/words/speech/recogniseSpeech.ts';
import { speechFailure } from '@vantora/words/speech/speechService.ts';
import { createTranscripts } from '@vantora/words/transcripts.ts';
import { createTranscriptStore } from '@vantora/words/transcriptStore.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';
import { untilDone } from '../untilDone.ts';
import { createAgentWords } from './agentWords.ts';

/**
 * Keeps the other fields of the `key` failure and replaces only its reason, since without an
 * account there is a different way forward.
 */
const noService: TranscriptFailure = {
  ...speechFailure('key'),
  reason: 'No speech service is set up here. Add a file with the words (SRT, VTT or JSON) to the film instead.',
};

function createTranscriptService(host: Host) {
  const { emit, joints, paths } = host;
  const { media, received } = studioOf(host);
  // A copy, so the path of the resources reaches local recognition without changing the app's own
  // environment.
  const env = { ...process.env, VANTORA_RESOURCES: paths.resources };
  const settings = join(paths.data, 'transcription.json');
  // Only a stored `false` switches it off. A missing file or a record without `on` counts as on.
  // It is read again each time, so a change takes effect at the next check.
  const isOn = async () => (await readKept<{ on?: boolean }>(settings, {})).on !== false;

  const store = createTranscriptStore();
  const hashOf = createRecordingHashes(join(paths.data, 'recording-hashes.json'));
  // One set of instances for everything below. A second store or hash record here would split what
  // the parts know about the same recording.
  const parts = {
    store,
    hashOf,
    speech: createSpeechMedia({
      hashOf,
      media,
      isMusic: createMusicTest(join(paths.data, 'music.json')),
      // Words are looked up by the hash of the content, so a renamed copy of a recording finds the
      // same ones.
      hasWords: async (project, sha) => (await store.read(project, sha)) !== null,
    }),
    isHeld: (project: string) => heldAs(project) !== undefined,
  };
  const hearing = untilDone(host, 'the transcription');
  async function recognise(file: string, how: Listening) {
    const account = joints.ask('account');
    const access = await account?.access();
    // Access wins even where this computer could hear for itself. A failure of the service is
    // returned or thrown as it is; there is no second attempt here.
    if (access) return recogniseSpeech(file, access, how);
    if (await canHearHere(env)) return hearing(() => recogniseHere(file, how, { env }));
    // Returned, not thrown: callers recognise a failure by its `reason`. With an account that
    // gives no access it is the plain `key` failure, without any account it is `noService`.
    return account ? speechFailure('key') : noService;
  }
  // Used twice: it keeps automatic transcription away from received projects, and it makes the
  // agents' tools refuse to start a new one there.
  const isReceived = async (project: Folder) => Boolean((await received.roots(project)).received);
  const transcripts = createTranscripts({
    ...parts,
    recognise,
    // What others have sent is not paid for before the person has asked for it.
    isAutomatic: async (project) => (await isOn()) && !(await isReceived(project)),
    onChange: (change) => emit('transcripts:changed', change),
  });

  return {
    ...transcripts,
    forAgents: createAgentWords({
      transcripts,
      corrections: createCorrections({ ...parts, transcripts }),
      recognise,
      isReceived,
      // An account is enough for a yes, even before its access is known, so `recognise` can still
      // answer with a failure afterwards.
      canHear: async () => joints.ask('account') !== undefined || canHearHere(env),
    }),
    /** For whoever makes speech, or has heard several recordings as one. */
    known: createKnownWords({ ...parts, tell: transcripts.tell }),
    pages: createPageTranscripts({ ...parts, transcripts, isOn }),
    /** Writes down what a file says, by whatever can. */
    recognise,
    /** Of a recording's content; each state of a file is read once. */
    hashOf,
    isOn,
    // Only stores the choice. Transcriptions that are already running are not stopped, and no scan
    // is started.
    setOn: (on: boolean) => writeKept(settings, { on }),
  };
}

/**
 * Wrapped so that all users share one instance per app, and with it the same store and running
 * work.
 */
export const transcriptsOf = oncePerApp(createTranscriptService);
