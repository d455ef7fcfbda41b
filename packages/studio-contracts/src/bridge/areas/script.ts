import type { Folder } from '../../units.ts';
import type { WordStretch } from '../../words/wordStretch.ts';
import { event, send } from '../entry.ts';

export type SuggestedCut = WordStretch & { why: string };

export const scriptBridge = {
  'script:suggest': event<{ id: string; project: Folder; suggestions: SuggestedCut[] }>({ tab: true }),
  /** Heard from app windows alone, and within 3 s of the suggestion. */
  'script:suggested': send<(answer: { id: string; ok: boolean; reason?: string }) => void>({ tab: true }),
};
