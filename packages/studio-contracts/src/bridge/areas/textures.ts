import type { Folder, ProjectPath } from '../../units.ts';
import { call } from '../entry.ts';

export const texturesBridge = {
  /** `picture`: the address of a small sample. */
  'textures:list': call<() => { id: string; name: string; picture: string }[]>({ tab: true }),
  /** Answers where the texture lies in the project. */
  'textures:ensure': call<(what: { projectId: Folder; id: string }) => { projectPath: ProjectPath }>({ tab: true }),
};
