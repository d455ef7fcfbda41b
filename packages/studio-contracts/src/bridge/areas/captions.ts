import type { Folder, ProjectPath } from '../../units.ts';
import { call } from '../entry.ts';

export interface CaptionLook {
  name: string;
  title: string;
  [detail: string]: unknown;
}

export const captionsBridge = {
  'captions:library': call<() => { entries: CaptionLook[]; offline: boolean }>({ tab: true }),
  /** `answer` is a sentence for the person. */
  'captions:apply': call<
    (
      project: Folder,
      style: string,
      recording: ProjectPath,
    ) => { applied: { title: string; layers: number }; historyEntryId: string } | { answer: string }
  >({ tab: true }),
  'captions:layer': call<(project: Folder, composition: ProjectPath) => { style: string; src: ProjectPath } | null>({
    tab: true,
  }),
  'captions:readWebsite': call<(address: string) => Record<string, unknown>>({ tab: true }),
};
