import type { RestartHolder, UpdatePhase } from '@vantora/studio-contracts/updates/updateStatus.ts';

export interface NamedFlags {
  major?: true;
  floor?: true;
}

export interface InstallProgress {
  phase: UpdatePhase;
  percent?: number;
  holders?: RestartHolder[];
  stalled?: true;
}

/** What a check or an install tells the updater. */
export type UpdateEvent =
  | { type: 'checking' }
  | ({ type: 'install-progress'; version?: string } & InstallProgress)
  /** It can be installed. Nothing has been downloaded for it yet. */
  | ({ type: 'update-downloaded'; version: string } & NamedFlags)
  | { type: 'rollback-offered'; version: string; note?: string }
  | { type: 'update-not-available'; current: string }
  | {
      type: 'error';
      /** For the log. */
      message: string;
      reason?: string;
      code?: string;
      detail?: string;
      facts?: Record<string, unknown>;
      /** It belongs to an install, not to a check. */
      install?: true;
    };
