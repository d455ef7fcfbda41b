import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { PublishPlatform } from '@vantora/studio-contracts/publish/publishRecords.ts';

interface Platform {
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
  /** What a film becomes there. */
  post: string;
  likesLabel: string;
}

const platforms: Record<PublishPlatform, Platform> = {
  youtube: {
    name: 'YouTube',
    post: 'video',
    icon: 'youtube',
    account: 'channel',
    signIn: 'Google sign-in',
    receiving: 'YouTube takes the video. This can take a few minutes.',
    dayFull: 'YouTube is full for today',
    limit: 'YouTube takes videos of up to 12 hours.',
    verb: 'is uploaded',
    terms: { href: 'https://www.youtube.com/t/terms', label: 'YouTube Terms' },
    check: { href: 'https://studio.youtube.com', place: 'YouTube Studio' },
    likesLabel: 'Likes',
  },
  instagram: {
    name: 'Instagram',
    post: 'reel',
    icon: 'instagram',
    account: 'profile',
    signIn: 'Instagram',
    receiving: 'Instagram prepares the reel.',
    dayFull: 'Instagram takes no more posts today',
    limit: 'Instagram takes reels of up to 15 minutes.',
    verb: 'is posted',
    terms: { href: 'https://help.instagram.com/581066165581870', label: 'Instagram Terms' },
    check: { href: 'https://www.instagram.com', place: 'Instagram' },
    likesLabel: 'Likes',
  },
  linkedin: {
    name: 'LinkedIn',
    post: 'post',
    icon: 'linkedin',
    account: 'profile',
    signIn: 'LinkedIn',
    receiving: 'LinkedIn prepares the post.',
    dayFull: 'LinkedIn takes no more posts today',
    limit: 'LinkedIn takes videos of up to 15 minutes.',
    verb: 'is posted',
    terms: { href: 'https://www.linkedin.com/legal/user-agreement', label: 'LinkedIn Terms' },
    check: { href: 'https://www.linkedin.com/feed', place: 'LinkedIn' },
    likesLabel: 'Reactions',
  },
};

/** The sentences of the calendar and of the figures are the same for all. */
function wordsOf(platform: PublishPlatform) {
  const words = platforms[platform];
  const { account, name, post } = words;
  return {
    ...words,
    notOnYet: `Not on ${name} yet.`,
    didNotReach: `The ${post} didn’t reach ${name}, so nothing was posted.`,
    unknownOutcome: `The ${post} may already be on ${name}. Check your ${account} before trying again.`,
    openOn: `Open on ${name}`,
    statsHeading: `On ${name}`,
    statsRemoved: `This ${post} was removed on ${name}.`,
    statsNotConnected: `Reconnect ${name} to see the numbers.`,
  };
}

export const platformWords = {
  youtube: wordsOf('youtube'),
  instagram: wordsOf('instagram'),
  linkedin: wordsOf('linkedin'),
} satisfies Record<PublishPlatform, unknown>;
