/** "preparing" until something moves; "waiting" for the restart; "quitting" into the new build. */
export type UpdatePhase =
  | 'preparing'
  | 'downloading'
  | 'checking'
  | 'gatekeeper'
  | 'extracting'
  | 'authorizing'
  | 'waiting'
  | 'quitting';

/** What goes on that a restart would stop. */
export interface RestartHolder {
  /** As the quit knows it: "agents", "exports", "imports", "publishing", "styles", "backgrounds", "stream clips" … */
  kind: string;
  /** Their names, as the person knows them; empty where the work belongs to none. */
  projects: string[];
}

export type UpdateStatus =
  /** This copy does not update itself, or has not looked yet: then neither field is there. */
  | { state: 'idle'; reason?: string; disabled?: 'no_build_commit' | 'walk_build' | 'not_appimage' }
  | { state: 'checking' }
  | { state: 'up-to-date'; current: string }
  /** `rollback`: back to the last build that worked. `major` and `floor`: the running build is older than a named one. */
  | {
      state: 'available';
      phase: 'ready';
      version: string;
      rollback?: { note?: string };
      /** The launch before this one had no proper end. */
      afterCrash?: true;
      major?: true;
      floor?: true;
    }
  | {
      state: 'installing';
      version: string;
      phase: UpdatePhase;
      /** 0 to 100, of the download. */
      percent?: number;
      by: 'press' | 'away' | 'quit';
      /** What the restart waits for. */
      holders?: RestartHolder[];
      rollback?: true;
      /** The download gets nothing just now, and tries again. */
      stalled?: true;
    }
  | {
      state: 'error';
      /** A sentence for the person. */
      reason: string;
      code: string;
      detail?: string;
      /** `update:install` tries `version` again. Without it a check has failed. */
      retry?: 'install';
      version?: string;
      /** The app has looked by itself: no news for somebody who did not ask. */
      unasked?: true;
    }
  /** `version`: what the browser was sent to fetch. */
  | { state: 'browser-download'; version: string };

export interface UpdateBuilds {
  running: string;
  /** Newest first; empty for whoever may not pick one. `holds`: it can stay picked beyond the next quit. */
  builds: { build: string; date: string; title: string; holds: boolean; bad?: true }[];
  /** The build that the person keeps. */
  pinned?: string;
}

/** What a build has brought, in its makers' words. */
export interface ChangelogEntry {
  build: string;
  /** "2026-12-28"; empty where it is not known. */
  date: string;
  title: string;
  summary?: string;
  /** Those without one are regular releases, and have a film. */
  kind?: 'hotfix' | 'rollback';
  /** Builds whose changes are in this one. */
  also: string[];
  /** It repeats what this earlier build has brought. */
  earlier?: string;
  new: string[];
  improved: string[];
  fixed: string[];
}
