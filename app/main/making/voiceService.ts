/*
 * Gathers what the app needs for voices: who pays, the voice pages, the avatars and the parts with
 * which speech is made. `speaking` builds those parts for people and for agents, who differ in how
 * the import of the sound is recorded. Account, payer and address are looked up at each use, so a
 * later change of account reaches the one service that the app keeps.
 */
import { createAvatarLibrary } from '@vantora/making/avatars/avatarLibrary.ts';
import { createAvatarUse } from '@vantora/making/avatars/avatarUse.ts';
import { createVoicePages } from '@vantora/making/voices/voicePages.ts';
import type { SpeechParts } from '@vantora/making/voices/speech.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { OneUndo } from '@vantora/studio-contracts/media/importRecords.ts';
import { join } from 'node:path';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { mediaOf, stepOf } from '../media/mediaService.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { transcriptsOf } from '../words/transcriptService.ts';

/** Voices of the maker's service, and what they speak for projects. */
export const voicesOf = oncePerApp((host: Host) => {
  const account = () => host.joints.ask('account');
  // Undefined without an account, which callers have to handle before they start paid work.
  const payer = () => (account() ? payingOf(host).payer : undefined);
  // `how` is spread into the import request: a named step for a person, `inTurn` for agents.
  const speaking = (how: { inTurn: true } | { step: Partial<StepInfo> }): SpeechParts => ({
    payer,
    serviceAddress: async () => (await account()?.access())?.address,
    async importFile(project, file, name, signal) {
      const { files } = await mediaOf(host).importInto({ project, files: [{ file, name }], signal, ...how });
      return files[0]!.relPath;
    },
    keepWords: (project, path, words) => transcriptsOf(host).known.keep(project, path, words),
  });
  // The pages and the avatar library get the same two functions, so both ask about the same payer
  // and person.
  const asking = { payer, who: () => account()?.payer() };
  return {
    ...asking,
    pages: createVoicePages(asking),
    avatars: {
      library: createAvatarLibrary(asking),
      uses: createAvatarUse(join(host.paths.data, 'avatar-usage', 'avatar-usage.json')),
    },
    /** What a person has spoken belongs to the step that they name. */
    forPerson: (undo?: OneUndo) => speaking({ step: { label: 'Spoke new words', ...stepOf(undo) } }),
    forAgents: speaking({ inTurn: true }),
    // Passes on the words alone, or undefined when there is no transcript.
    wordsOf: async (...recording: Parameters<ReturnType<typeof transcriptsOf>['wordsOf']>) =>
      (await transcriptsOf(host).wordsOf(...recording))?.words,
  };
});
