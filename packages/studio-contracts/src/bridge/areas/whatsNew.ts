import type { ChangelogEntry } from '../../updates/updateStatus.ts';
import { call } from '../entry.ts';

export const whatsNewBridge = {
  /** Newest first. */
  'whatsNew:changelog': call<() => ChangelogEntry[]>({ tab: true }),
  /**
   * Told once for each build: what has come since the one before, newest first under `since`. `installed`: the app has
   * just come to this computer, under that name. Null: nothing.
   */
  'whatsNew:since': call<() => { installed: string } | (ChangelogEntry & { since?: ChangelogEntry[] }) | null>(),
};
