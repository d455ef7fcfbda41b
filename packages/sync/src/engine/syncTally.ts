import type { PublicationOutcome } from '../records.ts';

export type SyncStage = 'capture' | 'begin' | 'upload' | 'submit' | 'confirm' | 'download' | 'install';

/** What an operation has come to, for the reports on usage. */
export interface SyncTally {
  /** The one that it was in last. */
  stage?: SyncStage;
  /** The key of the send, the same for all tries. */
  uploadOperationId?: string;
  /** The person has chosen between versions. */
  resolving: boolean;
  /** It went on with a send that had been cut short. */
  resumed: boolean;
  published: PublicationOutcome | null;
  /** Files have come from the cloud. */
  received: boolean;
  /** Of them those that the person had edited meanwhile, and that stayed. */
  skipped: number;
  files: number;
  bytes: number;
}

export const newTally = (): SyncTally => ({
  ...{ resolving: false, resumed: false, published: null, received: false, skipped: 0, files: 0, bytes: 0 },
});
