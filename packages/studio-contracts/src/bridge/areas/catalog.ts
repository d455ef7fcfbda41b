import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const catalogBridge = {
  'catalog:add': call<(project: Folder, itemName: string) => unknown>({ tab: true }),
  'catalog:installed': call<(project: Folder) => unknown>({ tab: true }),
  'catalog:list': call<() => unknown>({ tab: true }),
  'catalog:playing': call<(list: string[]) => void>({ tab: true }),
  'catalog:preview': call<(itemName: string) => unknown>({ tab: true }),
  'catalog:still': call<(itemName: string) => unknown>({ tab: true }),
  'catalog:targets': call<(project: Folder) => unknown>({ tab: true }),
};
