import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const captionsBridge = {
  'captions:apply': call<
    (project: Folder, style: unknown, recording: unknown) => { applied: { title: string; layers: unknown } }
  >({ tab: true }),
  'captions:layer': call<(project: Folder, compositionFile: string) => { style: unknown; src: string } | null>({
    tab: true,
  }),
  'captions:library': call<() => unknown>({ tab: true }),
  'captions:readWebsite': call<(address: string) => unknown>({ tab: true }),
};
