import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { PublishPlatform } from '@vantora/studio-contracts/publish/publishRecords.ts';

interface PlatformWords {
  name: string;
  icon: IconName;
  /** What the person owns there. */
  account: string;
  /** What opens in the browser. */
  signIn: string;
  /** While the platform takes the post. */
  receiving: string;
  dayFull: string;
  /** How large and long a film may be. */
  limit: string;
  /** Ends "Nothing … until you press Publish." */
  verb: string;
  terms: { href: string; label: string };
  /** Where to look for a post that may be out. */
  check: { href: string; place: string };

  // The calendar and the figures
  notOnYet: string;
  didNotReach: string;
  unknownOutcome: string;
  openOn: string;
  statsHeading: string;
  likesLabel: string;
  statsRemoved: string;
  statsNotConnected: string;
}

export const platformWords: Record<PublishPlatform, PlatformWords> = {
  youtube: {
    name: 'YouTube',
    icon: 'youtube',
    account: 'channel',
    signIn: 'Google sign-in',
    receiving: 'YouTube takes the video. This can take a few minutes.',
    dayFull: 'YouTube is full for today',
    limit: 'YouTube takes videos of up to 12 hours.',
    verb: 'is uploaded',
    terms: { href: 'https://www.youtube.com/t/terms', label: 'YouTube Terms' },
    check: { href: 'https://studio.youtube.com', place: 'YouTube Studio' },
    notOnYet: 'Not on YouTube yet.',
    didNotReach: 'The video didn’t reach YouTube, so nothing was posted.',
    unknownOutcome: 'The video may already be on YouTube. Check your channel before trying again.',
    openOn: 'Open on YouTube',
    statsHeading: 'On YouTube',
    likesLabel: 'Likes',
    statsRemoved: 'This video was removed on YouTube.',
    statsNotConnected: 'Reconnect YouTube to see the numbers.',
  },
  instagram: {
    name: 'Instagram',
    icon: 'instagram',
    account: 'profile',
    signIn: 'Instagram',
    receiving: 'Instagram prepares the reel.',
    dayFull: 'Instagram takes no more posts today',
    limit: 'Instagram takes reels of up to 15 minutes.',
    verb: 'is posted',
    terms: { href: 'https://help.instagram.com/581066165581870', label: 'Instagram Terms' },
    check: { href: 'https://www.instagram.com', place: 'Instagram' },
    notOnYet: 'Not on Instagram yet.',
    didNotReach: 'The reel didn’t reach Instagram, so nothing was posted.',
    unknownOutcome: 'The reel may already be on Instagram. Check your profile before trying again.',
    openOn: 'Open on Instagram',
    statsHeading: 'On Instagram',
    likesLabel: 'Likes',
    statsRemoved: 'This reel was removed on Instagram.',
    statsNotConnected: 'Reconnect Instagram to see the numbers.',
  },
  linkedin: {
    name: 'LinkedIn',
    icon: 'linkedin',
    account: 'profile',
    signIn: 'LinkedIn',
    receiving: 'LinkedIn prepares the post.',
    dayFull: 'LinkedIn takes no more posts today',
    limit: 'LinkedIn takes videos of up to 15 minutes.',
    verb: 'is posted',
    terms: { href: 'https://www.linkedin.com/legal/user-agreement', label: 'LinkedIn Terms' },
    check: { href: 'https://www.linkedin.com/feed', place: 'LinkedIn' },
    notOnYet: 'Not on LinkedIn yet.',
    didNotReach: 'The post didn’t reach LinkedIn, so nothing was posted.',
    unknownOutcome: 'The post may already be on LinkedIn. Check your profile before trying again.',
    openOn: 'Open on LinkedIn',
    statsHeading: 'On LinkedIn',
    likesLabel: 'Reactions',
    statsRemoved: 'This post was removed on LinkedIn.',
    statsNotConnected: 'Reconnect LinkedIn to see the numbers.',
  },
};
