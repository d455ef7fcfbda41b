import { call } from '../entry.ts';

export interface Inspiration {
  id: string;
  title: string;
  source: string;
  url?: string;
  poster?: string;
  clip?: string;
  moment?: Record<string, unknown>;
  template?: string;
  folders: string[];
}

/** What deleting a folder changed. */
export interface DeletedFolder {
  name: string;
  inspirationIds: string[];
}

export const inspirationsBridge = {
  'inspirations:list': call<() => { inspirations: Inspiration[]; folders: string[] }>({ tab: true }),
  'inspirations:save': call<
    (
      what: Omit<Inspiration, 'id' | 'title' | 'folders'> & { title?: string; folders?: string[] },
    ) => Inspiration & { already?: boolean }
  >({ tab: true }),
  /** Answers the removed record, for `putBack`. */
  'inspirations:remove': call<(id: string) => Inspiration>({ tab: true }),
  'inspirations:putBack': call<(record: Inspiration) => Inspiration>({ tab: true }),
  'inspirations:rename': call<(what: { id: string; title: string } | { folder: string; to: string }) => void>({
    tab: true,
  }),
  'inspirations:setFolders': call<(id: string, folders: string[]) => void>({ tab: true }),
  'inspirations:createFolder': call<(name: string) => void>({ tab: true }),
  'inspirations:deleteFolder': call<(name: string) => DeletedFolder>({ tab: true }),
  'inspirations:restoreFolder': call<(deleted: DeletedFolder) => void>({ tab: true }),
};
