import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const devtoolsBridge = {
  'devtools:bundle': call<(project: Folder, runId: string) => unknown>({ tab: true }),
  'devtools:files': call<(project: Folder, runId: string) => unknown>({ tab: true }),
  'devtools:replay': call<(project: Folder, runId: string) => string>({ tab: true }),
  'devtools:revealLogs': call<(project: Folder) => void>(),
  'devtools:runs': call<(project: Folder) => unknown>({ tab: true }),
  'devtools:session': call<(project: Folder, sessionId: string, subagentidOrNull: unknown, engine: string) => unknown>({
    tab: true,
  }),
  'devtools:sessions': call<(project: Folder) => unknown>({ tab: true }),
  'devtools:trace': call<(project: Folder, runId: string) => unknown>({ tab: true }),
};
