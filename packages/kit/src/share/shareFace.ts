import type { IconName } from '../icons/icons.data.ts';

/** What the share and sync state of a project shows in the header. */
export interface ShareFace {
  name: string;
  tip?: string | undefined;
  /** `amber`: both sides changed, and the person must choose. */
  tone: 'amber' | 'danger' | 'muted' | 'plain';
  label: string;
  badge?: ShareBadge | undefined;
  mark: { at: 'ring'; fraction: number } | { at: 'dot' } | { at: 'link' } | { at?: undefined; icon: IconName };
}

export type ShareBadge = { at: 'person'; initial: string } | { at: 'grey' | 'accent'; text: string };
