/*
 * Draws the button that stands for a day's first post in the month, a picture above one short
 * line. The kind decides the words and their icon, while a set view adds the warning icon and
 * colour on top. The card keeps no state: a click hands its own element to the parent, which
 * anchors the details there and answers through isPicked.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { platformWords } from '../platforms.data.ts';
import { PostPicture } from './PostPicture.tsx';
import type { PublishPost } from './posts.ts';
import { nameOf } from './postWords.ts';

interface PostProps {
  post: PublishPost;
  isPicked: boolean;
  onPick: (anchor: Element) => void;
}

/** The first post of a day: its picture, and its title or what it needs. */
export function PostCard({ isPicked, onPick, post }: PostProps) {
  const { happened, kind, platform, title } = post;
  // Uses the machine's own zone and locale. Only a scheduled post shows it.
  const time = new Date(happened).toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' });
  // The visible line is cut short, so the label carries the full name. A published post falls
  // through the choices below to its title.
  return (
    <button
      type="button"
      data-post={post.id}
      aria-label={nameOf(post)}
      aria-expanded={isPicked}
      onClick={({ currentTarget }) => onPick(currentTarget)}
      className={`mt-0.5 flex min-h-0 flex-1 flex-col text-left text-tool ${kind === 'scheduled' ? 'text-ink-2' : ''} ${post.view ? 'text-failed' : ''}`}
    >
      <PostPicture
        post={post}
        className={`min-h-0 w-full flex-1 ${isPicked ? 'outline-2 outline-offset-[1.5px] outline-ink' : ''}`}
      />
      <span className="flex h-[19px] w-full flex-none items-center gap-1 pt-0.5">
        {kind === 'scheduled' && <Icon name="clock" size={12} />}
        {kind === 'progress' && <LiveDiamond />}
        {post.view && <Icon name="warn" size={12} />}
        <span className="truncate">
          {kind === 'scheduled'
            ? time
            : kind === 'progress'
              ? 'Posting'
              : kind === 'held'
                ? 'Held for review'
                : kind === 'failed'
                  ? `Didn’t reach ${platformWords[platform].name}`
                  : title}
        </span>
      </span>
    </button>
  );
}
