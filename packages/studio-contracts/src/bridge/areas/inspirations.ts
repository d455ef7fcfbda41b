import type { PromptTemplate } from '../../chat/promptReferences.ts';
import type { Epoch } from '../../units.ts';
import { call, event } from '../entry.ts';
import type { Moment } from './moments.ts';

type InspirationSource = 'moment' | 'link' | 'frame' | 'template' | 'upload';

/** Something that the person keeps to make films from. */
export interface Inspiration {
  id: string;
  source: InspirationSource;
  title: string;
  /** Where a page finds its picture; empty where it has none. */
  poster: string;
  /** Width over height of that picture. */
  shape?: number;
  clip?: string;
  savedAt: Epoch;
  /** Names of the folders that it lies in. */
  folders: string[];
  /** Of a link. */
  url?: string;
  moment?: Moment;
  template?: PromptTemplate;
}

export interface NewInspiration {
  source: InspirationSource;
  title?: string;
  poster?: string;
  clip?: string;
  folders?: string[];
  url?: string;
  moment?: Moment;
  template?: PromptTemplate;
  /** A video of this computer, which the person has handed over. */
  file?: string;
}

export interface SavedInspirations {
  /** The latest first. */
  inspirations: Inspiration[];
  /** In the person's order. */
  folders: string[];
}

/** `already`: it was there before, and nothing was saved. */
export type SaveAnswer = Inspiration & { already?: true };

/** What deleting a folder changed. */
export interface DeletedFolder {
  name: string;
  /** Its place in the order of folders. */
  place: number;
  inspirationIds: string[];
}

export interface FiledInspiration {
  id: string;
  title: string;
  /** Its folders before; missing when it was not saved yet. */
  was?: string[];
}

export const inspirationsBridge = {
  'inspirations:list': call<() => SavedInspirations>({ tab: true }),
  /** Every change, in any window. */
  'inspirations:changed': event<SavedInspirations>({ tab: true }),
  'inspirations:save': call<(what: NewInspiration) => SaveAnswer>({ tab: true }),
  /** Answers the removed record, for `putBack`. */
  'inspirations:remove': call<(id: string) => Inspiration>({ tab: true }),
  'inspirations:putBack': call<(record: Inspiration) => Inspiration>({ tab: true }),
  'inspirations:rename': call<(what: { id: string; title: string } | { folder: string; to: string }) => void>({
    tab: true,
  }),
  'inspirations:setFolders': call<(id: string, folders: string[]) => void>({ tab: true }),
  /** Puts it into a folder, and out of `from`. What is not saved yet is saved there. */
  'inspirations:file': call<
    (what: { id: string } | { save: NewInspiration }, folder: string, from?: string) => FiledInspiration | null
  >({ tab: true }),
  'inspirations:createFolder': call<(name: string) => void>({ tab: true }),
  'inspirations:deleteFolder': call<(name: string) => DeletedFolder>({ tab: true }),
  'inspirations:restoreFolder': call<(deleted: DeletedFolder) => void>({ tab: true }),
};
