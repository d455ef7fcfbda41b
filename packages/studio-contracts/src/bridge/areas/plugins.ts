import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

/** Steps of a run that the person kept, to use them again. */
export interface KeptPlugin {
  id: string;
  name: string;
  on?: boolean;
  [detail: string]: unknown;
}

export const pluginsBridge = {
  'plugins:list': call<(project: Folder) => KeptPlugin[]>({ tab: true }),
  'plugins:save': call<(plugin: Omit<KeptPlugin, 'id'>, keptJobId: string, recipeJobId: string) => KeptPlugin>({
    tab: true,
  }),
  'plugins:setOn': call<(id: string, project: Folder, on: boolean) => void>({ tab: true }),
};
