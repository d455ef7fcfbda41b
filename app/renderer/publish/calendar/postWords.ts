/*
 * Puts a post's kind, stage and time into the words that its card, row and details share.
 */
import type { PublishPost } from './posts.ts';
import { platformWords } from '../platforms.data.ts';

const chips: Record<PublishPost['kind'], string> = {
  published: '',
  scheduled: 'Scheduled',
  progress: 'Posting',
  held: 'Held',
  failed: 'Didn’t go out',
};

/**
 * The screening stage wins over the kind, so a post in progress then reads "Checking" instead of
 * "Posting".
 */
export const chipOf = ({ kind, stage }: PublishPost) => (stage === 'screening' ? 'Checking' : chips[kind]);

export const timeOf = ({ happened }: PublishPost): string =>
  new Date(happened).toLocaleString(undefined, { day: 'numeric', month: 'long', hour: '2-digit', minute: '2-digit' });

/** What a screen reader says of a post in the month. */
export function nameOf(post: PublishPost): string {
  // Only platforms other than YouTube are named.
  const platform = post.platform === 'youtube' ? '' : `, ${platformWords[post.platform].name}`;
  return `${post.title}${platform}, ${(chipOf(post) || 'Published').toLowerCase()} ${timeOf(post)}`;
}
