import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

/** Media that a service makes for the project. */
export interface CreationRow {
  id: string;
  state: string;
  [detail: string]: unknown;
}

export const assetCreationBridge = {
  'assetCreation:list': call<(project: Folder) => CreationRow[]>({ tab: true }),
  /** Read the list again. */
  'assetCreation:changed': event<void>({ tab: true }),
  /** The same request id is paid once. */
  'assetCreation:generate': call<(project: Folder, request: Record<string, unknown>, requestId?: string) => void>({
    tab: true,
  }),
};
