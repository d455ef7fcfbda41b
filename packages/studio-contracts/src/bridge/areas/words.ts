import type { PayNeed } from '../../account/accountState.ts';
import type { OneUndo } from '../../media/importRecords.ts';
import type { Folder, ProjectPath, Seconds } from '../../units.ts';
import type { SpeakerNames } from '../../words/speakerNames.ts';
import type { TranscriptWord } from '../../words/transcript.ts';
import type { WordEdit, WordEditAnswer, WordEditsAnswer, WordStretch } from '../../words/wordStretch.ts';
import { call } from '../entry.ts';

/** `html` is the film's page as the caller has it. Nothing here writes: the answer's texts go through a guarded write. */
export const wordsBridge = {
  /** Somebody is about to edit by words: the recordings are listened to, so that the first cut need not wait for that. */
  'words:prepare': call<(project: Folder, recordings: ProjectPath[]) => void>({ tab: true }),
  /** All in one call: sixty fillers would else send the page to and fro sixty times. */
  'words:edit': call<(project: Folder, html: string, edits: WordEdit[]) => WordEditsAnswer>({ tab: true }),
  'words:fix': call<
    (
      project: Folder,
      html: string,
      fix: Omit<WordStretch, 'text' | 'purpose'> & { audio: ProjectPath; duration: Seconds },
    ) => WordEditAnswer
  >({ tab: true }),
  /** `undo`: the step that the new recording belongs to. */
  'words:speak': call<
    (
      project: Folder,
      what: WordStretch,
      undo?: OneUndo,
    ) =>
      | { audio: ProjectPath; duration: Seconds; words: Omit<TranscriptWord, 'id'>[] }
      | { refused: string; need?: PayNeed }
      | { signIn: true }
      | { stopped: true }
  >({ tab: true }),
  'words:stopSpeaking': call<(project: Folder) => void>({ tab: true }),
  'words:speakers': call<(project: Folder, html: string, names: SpeakerNames) => WordEditAnswer>({ tab: true }),
};
