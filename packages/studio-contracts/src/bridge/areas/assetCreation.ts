import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const assetCreationBridge = {
  'assetCreation:generate': call<(project: Folder, request: string, requestId?: string) => void>({ tab: true }),
  'assetCreation:list': call<(project: Folder) => unknown>({ tab: true }),
  'assetCreation:changed': event<void>({ tab: true }),
};
