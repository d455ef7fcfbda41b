import type { ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { ProjectSync } from '@vantora/studio-contracts/sync/projectSync.ts';
import type { UpdaterState } from '../createUpdater.ts';
import { shareLine, sharePageState, type ShareLine, type SharePageState } from '../sharePage.ts';

/** What the panel tells of the video on the page. `leads`: the next step is there, and its button is the green one. */
export type VersionMode = { leads: boolean } & (
  | { at: 'none' }
  /** The page is being brought up to date, or that has failed. */
  | { at: 'run' }
  | { at: 'conflict' | 'choice' }
  | { at: 'card'; page: SharePageState }
  | { at: 'line'; line: ShareLine }
);

interface Stands {
  status: ReviewStatus;
  updater: UpdaterState;
  sync: ProjectSync | null;
}

export function versionMode({ status, sync, updater }: Stands): VersionMode {
  const page = status.version && sharePageState(status.version);
  if (status.takedown) return { at: 'none', leads: false };
  if (updater.step) return { at: 'run', leads: false };
  if (sync?.view.at === 'both') return { at: 'conflict', leads: true };
  if (updater.failed) return { at: 'run', leads: true };
  if (sync?.choice) return { at: 'choice', leads: true };
  if (page?.at === 'exporting' || page?.at === 'held') return { at: 'card', page, leads: false };
  if (page?.at === 'failed') return { at: 'card', page, leads: page.action !== 'none' };
  const isSynced = sync && sync.view.at !== 'not-synced' && sync.view.at !== 'other';
  if (isSynced) {
    const toSend = sync.view.at === 'changes' || sync.view.at === 'offline' ? sync.view.toSend : 0;
    const line = shareLine(toSend, status);
    return line.action ? { at: 'line', line, leads: true } : { at: 'none', leads: false };
  }
  return page && page.at !== 'on-page' ? { at: 'card', page, leads: true } : { at: 'none', leads: false };
}
