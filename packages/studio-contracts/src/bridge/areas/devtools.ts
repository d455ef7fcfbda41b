/*
 * Declares the calls that look into a project's runs and sessions. A run's `id` from the list is
 * what trace, files, bundle and replay take as `runId`, next to the project's folder.
 */
import type { ListedSession, SessionView } from '../../runs/sessionView.ts';
import type { Folder, ProjectPath } from '../../units.ts';
import { call } from '../entry.ts';

/**
 * Values are `unknown`, so a reader has to check a field's type before using it; of a listed run
 * only `id` is typed.
 */
type Facts = Record<string, unknown>;

export const devtoolsBridge = {
  'devtools:runs': call<(project: Folder) => ({ id: string } & Facts)[]>({ tab: true }),
  'devtools:trace': call<(project: Folder, runId: string) => Facts[]>({ tab: true }),
  'devtools:files': call<(project: Folder, runId: string) => ProjectPath[]>({ tab: true }),
  /** Text for a report. */
  'devtools:bundle': call<(project: Folder, runId: string) => string>({ tab: true }),
  /** Answers the id of the job that plays the run again. */
  'devtools:replay': call<(project: Folder, runId: string) => string>({ tab: true }),
  'devtools:sessions': call<(project: Folder) => ListedSession[]>({ tab: true }),
  'devtools:session': call<
    (project: Folder, sessionId: string, subagentId: string | null, engine?: string) => SessionView
  >({
    tab: true,
  }),
  'devtools:revealLogs': call<(project: Folder) => void>(),
};
