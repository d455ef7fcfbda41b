/*
 * Shows the community links on Home unless the flag for the new Home is on.
 */
import { CommunityLinks } from '../../frame/CommunityLinks.tsx';
import { useFlag } from '../../frame/flags.ts';

export function HomeCommunity() {
  return useFlag('desktop-new-home') ? null : <CommunityLinks from="home" />;
}
