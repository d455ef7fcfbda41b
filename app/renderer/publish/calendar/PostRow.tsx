/*
 * Draws one post as a row, for the list of posts that didn't go out and for a day with several,
 * and hands the clicked element to onPick.
 */
import { PostPicture } from './PostPicture.tsx';
import type { PublishPost } from './posts.ts';
import { chipOf, nameOf, timeOf } from './postWords.ts';

/**
 * The second line holds the chip, or the time when chipOf gives no words. The spoken label carries
 * both.
 */
export function PostRow({ onPick, post }: { post: PublishPost; onPick: (anchor: Element) => void }) {
  return (
    <button
      type="button"
      aria-label={nameOf(post)}
      onClick={({ currentTarget }) => onPick(currentTarget)}
      className="mt-1 flex w-full items-center gap-2.5 rounded-control p-1 text-left text-tool hover:bg-hover"
    >
      <PostPicture post={post} className="aspect-video w-14 flex-none" plain />
      <span className="min-w-0 flex-1">
        <span className="block truncate">{post.title}</span>
        <span className={`block truncate text-micro ${post.view ? 'text-failed' : 'text-ink-3'}`}>
          {chipOf(post) || timeOf(post)}
        </span>
      </span>
    </button>
  );
}
