import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { PushLimits } from '../records.ts';

export interface CaptureRequest {
  project: Folder;
  /** Where the digests of all projects are kept. */
  folder: Folder;
  limits: Readonly<PushLimits>;
}
