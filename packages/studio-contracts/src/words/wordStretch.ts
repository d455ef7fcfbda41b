import type { ProjectPath, Seconds } from '../units.ts';

/** Spoken words of a recording. `from` and `to` are seconds of the recording, not of the film. */
export interface WordStretch {
  src: ProjectPath;
  from: Seconds;
  to: Seconds;
  text: string;
  /** One use of the recording: the file, "#" and the family of its clips. */
  take?: string;
  purpose?: 'pause';
}

export type WordEdit = WordStretch & {
  kind: 'cut' | 'restore' | 'mute';
  keepSound?: boolean;
};

/** Nothing is written yet: the texts go through one guarded write. */
export type WordEditAnswer =
  | {
      html: string;
      files?: Record<ProjectPath, string>;
      was?: Record<ProjectPath, string>;
      /** Sentences for the person. */
      told?: string[];
    }
  | { refused: string };

/** What several edits have made of the texts, one after another. */
export interface WordEditsAnswer extends Required<Exclude<WordEditAnswer, { refused: string }>> {
  /** The places, in the list that was given, of those that changed something. */
  made: number[];
  firstRefusal?: string;
  /** Why the others were refused, by their place. */
  refusals?: Record<number, string>;
}
