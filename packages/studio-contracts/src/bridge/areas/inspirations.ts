import { call } from '../entry.ts';

export const inspirationsBridge = {
  'inspirations:createFolder': call<(name: string) => void>({ tab: true }),
  'inspirations:deleteFolder': call<(name: string) => unknown>({ tab: true }),
  'inspirations:list': call<() => { inspirations: unknown; folders: unknown }>({ tab: true }),
  'inspirations:putBack': call<(record: unknown) => unknown>({ tab: true }),
  'inspirations:remove': call<(id: string) => unknown>({ tab: true }),
  'inspirations:rename': call<(details: { id: string; to: unknown }) => void>({ tab: true }),
  'inspirations:restoreFolder': call<(whatDeletefolderAnswered: unknown) => void>({ tab: true }),
  'inspirations:save': call<
    (details: {
      source: unknown;
      title?: string;
      poster?: unknown;
      clip?: unknown;
      url?: string;
      moment?: unknown;
      template?: unknown;
      folders?: unknown;
    }) => boolean
  >({ tab: true }),
  'inspirations:setFolders': call<(id: string, list: string[]) => void>({ tab: true }),
};
