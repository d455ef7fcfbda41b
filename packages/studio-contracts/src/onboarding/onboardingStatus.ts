import type { Folder, Seconds } from '../units.ts';

/** How the first film is made before the person's eyes. */
export interface OnboardingStatus {
  state: 'idle' | 'running' | 'done' | 'stopped' | 'skipped' | 'failed';
  projectPath?: Folder;
  replay?: 'preparing' | 'ready';
  /** The film's scenes. */
  sections?: { name: string; start: Seconds; duration: Seconds; clip?: Seconds }[];
  duration?: Seconds;
  /** How many scenes stand, of how many. */
  mounted?: number;
  total?: number;
  mountedNames?: string[];
  pendingIds?: string[];
  current?: string;
  stop?: string;
  message?: string;
  failures?: string[];
}
