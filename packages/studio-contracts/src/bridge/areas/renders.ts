import type { WhyHere } from '../../exports/cloudFit.ts';
import type { FailedExport } from '../../exports/exportRecords.ts';
import type { ProjectRenders } from '../../exports/renderRecords.ts';
import type { Folder } from '../../units.ts';
import { call, event, send } from '../entry.ts';

export const rendersBridge = {
  /** `onMac`: why a film that was meant for the cloud is rendered on this computer. */
  'renders:exportProject': call<
    (
      project: Folder,
      target: 'mac' | 'cloud',
    ) => { path: Folder; jobId: string; onMac?: WhyHere } | { path: Folder; error: string }
  >({ tab: true }),
  /** Films can be rendered in the cloud just now. */
  'renders:offersCloud': call<() => boolean>({ tab: true }),
  /** What a page that has just loaded needs to show the exports under way. */
  'renders:current': call<(project: Folder) => ProjectRenders & { failed: FailedExport[] }>({ tab: true }),
  'renders:cancel': call<(project: Folder, jobId: string) => void>({ tab: true }),
  /** Takes an ended export off the list; a film that was made stays where it is. */
  'renders:dismiss': call<(project: Folder, id: string) => void>({ tab: true }),
  'renders:line': event<ProjectRenders>({ tab: true }),
  'renders:ended': event<{
    id: string;
    projectPath: Folder;
    complete: boolean;
    cancelled: boolean;
    error?: string;
    failed?: FailedExport;
    audioLoweredDb?: number;
    /** What the person should know of the film that was made. */
    note?: string;
    /** Where the export was started: "panel", "agent", "home". */
    entry: string;
  }>({ tab: true }),
  /** Those that were exported together from Home have ended; nobody has stopped them. */
  'renders:batchEnded': send<(made: number, failed: number) => void>({ tab: true }),
  'renders:reveal': call<(project: Folder) => void>(),
};
