export type UpdateStatus =
  | { state: 'idle'; reason?: string; disabled?: 'no_build_commit' | 'walk_build' | 'not_appimage' }
  | { state: 'checking' }
  | { state: 'up-to-date'; current: string }
  /** `rollback`: back to the last build that worked. */
  | { state: 'available'; phase: 'ready'; version: string; rollback?: { note?: string }; afterCrash?: boolean }
  | {
      state: 'installing';
      version: string;
      phase: string;
      /** 0 to 100. */
      percent?: number;
      by: 'press' | 'away' | 'quit';
      /** What the restart waits for. */
      holders?: { kind: string; projects: string[] }[];
      rollback?: true;
      stalled?: boolean;
    }
  | { state: 'error'; reason: string; code: string; detail?: string; retry?: 'install'; version?: string }
  | { state: 'browser-download'; version: string };

export interface UpdateBuilds {
  running: string;
  builds: { build: string; date: string; title: string; holds: boolean; bad?: boolean }[];
  /** The build that the person keeps. */
  pinned?: string;
}

export interface ChangelogEntry {
  build: string;
  date: string;
  title: string;
  summary?: string;
  kind?: string;
  also?: string[];
  earlier?: string;
  new?: string[];
  improved?: string[];
  fixed?: string[];
}
