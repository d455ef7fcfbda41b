import { heldAs } from '@vantora/projects/projectHolds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { TranscriptFailure } from '@vantora/studio-contracts/words/transcriptList.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import { createPageTranscripts } from '@vantora/words/pageTranscripts.ts';
import { createRecordingHashes } from '@vantora/words/recordingHashes.ts';
import { createSpeechMedia } from '@vantora/words/speechMedia.ts';
import { recogniseSpeech } from '@vantora/words/speech/recogniseSpeech.ts';
import { speechFailure } from '@vantora/words/speech/speechService.ts';
import { createTranscripts } from '@vantora/words/transcripts.ts';
import { choiceFrom, createTranscriptStore } from '@vantora/words/transcriptStore.ts';
import { basename, join, relative, sep } from 'node:path';
import type { Host } from '../host.ts';
import { makersAccount } from '../makersAccount.ts';
import { oncePerApp } from '../oncePerApp.ts';
import type { StepNeighbours } from '@vantora/tools/steps/stepNeighbours.ts';
import { studioOf } from '../studio/studioService.ts';

const noService: TranscriptFailure = {
  ...speechFailure('key'),
  reason: 'No speech service is set up here. Add a file with the words (SRT, VTT or JSON) to the film instead.',
};

function createTranscriptService(host: Host) {
  const { emit, paths } = host;
  const { media, received } = studioOf(host);
  const settings = join(paths.data, 'transcription.json');
  const isOn = async () => (await readKept<{ on?: boolean }>(settings, {})).on !== false;

  const store = createTranscriptStore();
  const hashOf = createRecordingHashes(join(paths.data, 'recording-hashes.json'));
  const parts = {
    store,
    hashOf,
    speech: createSpeechMedia({ hashOf, media }),
    isHeld: (project: string) => heldAs(project) !== undefined,
  };
  const transcripts = createTranscripts({
    ...parts,
    async recognise(file, how) {
      const account = makersAccount(host);
      const access = await account?.access();
      if (access) return recogniseSpeech(file, access, how);
      return account ? speechFailure('key') : noService;
    },
    // What others have sent is not paid for before the person has asked for it.
    isAutomatic: async (project) => (await isOn()) && !(await received.roots(project)).received,
    onChange: (change) => emit('transcripts:changed', change),
  });

  const transcribeFile: NonNullable<StepNeighbours['transcribe']> = async (
    file,
    { language, project, signal, tell },
  ) => {
    if (!isWithin(project, file)) throw new Refusal(`${basename(file)} is not a file of this project.`);
    tell(`Transcribing ${basename(file)}…`);
    const choice = language === undefined ? undefined : choiceFrom({ language });
    const src = relative(project, file).split(sep).join('/');
    const words = await transcripts.transcribe(project, src, { signal, ...(choice && { choice }) });
    if ('reason' in words) throw new Refusal(words.reason);
    return words;
  };

  return {
    ...transcripts,
    transcribeFile,
    pages: createPageTranscripts({ ...parts, transcripts, isOn }),
    isOn,
    setOn: (on: boolean) => writeKept(settings, { on }),
  };
}

export const transcriptsOf = oncePerApp(createTranscriptService);
