import type { EngineRow, SetupResult } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

export type ConnectStep =
  | 'choose'
  | 'install'
  | 'installing'
  | 'install-failed'
  | 'could-not-check'
  | 'sign-in'
  | 'signing-in'
  | 'sign-in-failed'
  | 'full-access'
  | 'connected';

export interface ConnectState {
  /** Over the whole window, or beside the words in the chat. */
  place: 'closed' | 'window' | 'chat';
  /** Whose requests the agent is for; none on Home. */
  project: Folder | null;
  agent: string;
  step: ConnectStep;
  checking: boolean;
  failure: Pick<SetupResult, 'message' | 'command' | 'mends'> | null;
  /** A request waits until the agent is ready. */
  forSend: boolean;
  /** From the settings: the agent of the next request stays as it is. */
  keepsChoice: boolean;
  /** Zibbo leads the person, and goes from the installation to the sign-in without a press. */
  guided: boolean;
  /** When the step under way began. */
  since: Epoch;
  slow: boolean;
  code: { code: string; url: string } | null;
  link: string | null;
}

export const closedConnect: ConnectState = {
  place: 'closed',
  project: null,
  agent: '',
  step: 'choose',
  checking: false,
  failure: null,
  forSend: false,
  keepsChoice: false,
  guided: false,
  since: 0,
  slow: false,
  code: null,
  link: null,
};

export const useConnect = create<ConnectState>(() => closedConnect);

/** The next step to a ready agent; none when it is ready, or when only a run can tell. */
export function missingStep(row: EngineRow | undefined): ConnectStep | undefined {
  if (!row) return 'choose';
  if (!row.installed) return 'install';
  if (row.state === 'signed-out' || row.lastRunSignedOut) return 'sign-in';
  if (!row.runnable) return 'could-not-check';
  return row.needsFullAccess && 'full-access';
}
