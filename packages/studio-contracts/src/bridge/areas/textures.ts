import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const texturesBridge = {
  'textures:ensure': call<(details: { projectId: string; id: string }) => { projectPath: Folder }>({ tab: true }),
  'textures:list': call<() => unknown>({ tab: true }),
};
