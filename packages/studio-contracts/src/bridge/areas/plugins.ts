import type { KeptPlugin, PluginRecord } from '../../plugins/keptPlugin.ts';
import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const pluginsBridge = {
  'plugins:list': call<(project: Folder) => KeptPlugin[]>({ tab: true }),
  /** The recipe itself is read from the answer of its run. */
  'plugins:save': call<(plugin: PluginRecord, keptJobId: string, recipeJobId: string) => PluginRecord>({ tab: true }),
  'plugins:setOn': call<(id: string, project: Folder, on: boolean) => void>({ tab: true }),
};
