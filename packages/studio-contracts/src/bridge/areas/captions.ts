import type { Folder, ProjectPath } from '../../units.ts';
import { call } from '../entry.ts';

export interface CaptionLook {
  id: string;
  title: string;
  /** In words; may be empty. */
  looks: string;
  facets: Record<string, unknown>;
  options: Record<string, unknown>;
  maxWidthPct: number | null;
  centerYPct: number | null;
  own: { text: string | null; highlight: string | null; font: string | null };
}

/** `answer` is a sentence for the person. */
export type CaptionsApplied =
  | { applied: { title: string; layers: number }; historyEntryId: string }
  | { answer: string };

export const captionsBridge = {
  'captions:library': call<() => { entries: CaptionLook[]; offline: boolean }>({ tab: true }),
  'captions:apply': call<(project: Folder, style: string, recording: ProjectPath) => CaptionsApplied>({ tab: true }),
  'captions:layer': call<(project: Folder, composition: ProjectPath) => { style: string; src: ProjectPath } | null>({
    tab: true,
  }),
  'captions:readWebsite': call<(address: string) => Record<string, unknown>>({ tab: true }),
};
