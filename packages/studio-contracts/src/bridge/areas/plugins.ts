import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const pluginsBridge = {
  'plugins:list': call<(project: Folder) => unknown>({ tab: true }),
  'plugins:save': call<(record: unknown, keptJobId: string, recipeJobId: string) => unknown>({ tab: true }),
  'plugins:setOn': call<(id: string, project: Folder, on: boolean) => void>({ tab: true }),
};
