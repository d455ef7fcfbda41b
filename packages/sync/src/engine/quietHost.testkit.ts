/*
 * Gives an engine a host that answers without an app: most questions get undefined, `asOneStep`
 * simply runs the work, and new projects go into the given folder. It is only part of a host; the
 * caller adds the rest, such as `access`, `who` and `tell`.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { basename } from 'node:path';
import type { SyncHost } from './syncHost.ts';

/** An app in which nothing else goes on, with its projects in one folder. */
export const quietHost = (projects: Folder) =>
  ({
    workspaceFolders: () => undefined,
    madeIn: async () => undefined,
    titleOf: async (project) => basename(project),
    posterOf: async () => undefined,
    isAgentAt: () => false,
    becomeOwn: async () => undefined,
    noteInstalled: async () => undefined,
    noteReceived: async () => undefined,
    receivedIn: async () => undefined,
    asOneStep: (_project, _paths, work) => work(),
    showFolder: basename,
    hideFolder: () => undefined,
    hasJobEnded: () => true,
    projectsRoot: () => projects,
    placeForNew: async () => ({ folder: projects }),
  }) satisfies Partial<SyncHost>;
