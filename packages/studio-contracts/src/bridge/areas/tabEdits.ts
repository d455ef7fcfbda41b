import type { Folder, ProjectPath, Seconds } from '../../units.ts';
import type { WordStretch } from '../../words/wordStretch.ts';
import { call } from '../entry.ts';
import type { SuggestedCut } from './script.ts';

export type TabEditStretch = Pick<WordStretch, 'src' | 'from' | 'to' | 'text'>;

export interface TabEditRequest {
  script: { src: ProjectPath; words: [text: string, start: Seconds, end: Seconds, isCut: boolean][] }[];
  /** What the person has edited by hand, in sentences, the newest last. */
  history: string[];
  accepted: TabEditStretch[];
  kept: TabEditStretch[];
  /** Shorter pauses are left alone. */
  pauseFloor: Seconds;
  candidates: TabEditStretch[];
}

export const tabEditsBridge = {
  /** Which cuts the person is likely to make next. */
  'tabEdits:predict': call<(project: Folder, known: TabEditRequest) => SuggestedCut[]>({ tab: true }),
};
