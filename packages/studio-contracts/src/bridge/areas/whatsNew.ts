import type { ChangelogEntry } from '../../updates/updateStatus.ts';
import { call } from '../entry.ts';

export const whatsNewBridge = {
  'whatsNew:changelog': call<() => ChangelogEntry[]>({ tab: true }),
  /** Null: nothing new since the person last looked. */
  'whatsNew:since': call<() => { installed: string } | (ChangelogEntry & { since: string }) | null>(),
};
