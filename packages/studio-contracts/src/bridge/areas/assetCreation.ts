import type { CreationKind, CreationRequest, CreationRow, MakingTarget } from '../../making/creations.ts';
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const assetCreationBridge = {
  /** What can be made here; nothing without the maker's services. */
  'assetCreation:kinds': call<() => CreationKind[]>({ tab: true }),
  'assetCreation:list': call<(project: Folder) => CreationRow[]>({ tab: true }),
  /** Read the list again. */
  'assetCreation:changed': event<void>({ tab: true }),
  /** Settles when the files are there, or it is clear that they will not be. The same request id is paid once. */
  'assetCreation:generate': call<
    (project: Folder, request: CreationRequest, requestId?: string, target?: MakingTarget) => void
  >({ tab: true }),
  /** Frees its place in the film. Whoever is told that it was still marked puts it there; of several windows one. */
  'assetCreation:takePlace': call<(project: Folder, id: string) => boolean>({ tab: true }),
  /** Forgets what did not come back. */
  'assetCreation:dismiss': call<(project: Folder, ids: string[]) => void>({ tab: true }),
};
