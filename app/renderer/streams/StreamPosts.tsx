/*
 * Lists the posts made from a stream's clips, with what can be done about each. One post that
 * awaits approval is opened up with its description and its choices; the others are single rows,
 * with a stop button while they can still be held back. Approving, skipping and stopping go
 * through act to the desktop bridge. The components keep no copy of a post, so a row changes when
 * a new status comes in as props.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextLink } from '@vantora/kit/controls/TextLink.tsx';
import {
  approvalsWanted,
  type StreamClipsStatus,
  type StreamPost,
} from '@vantora/studio-contracts/streams/streamStatus.ts';
import { useNow } from '../frame/useNow.ts';
import { ClipPicture } from './ClipPicture.tsx';
import { act, openClip, useStreams } from './streamStore.ts';

/**
 * Words for the codes of a refused post. A code without an entry, or no code at all, reads "Not
 * posted".
 */
const why: Record<string, string> = {
  music: 'Has music',
  clip_changed: 'Changed since',
  delicate_words: 'Words to check',
  login_required: 'Signed out',
};

/** What is posted of the clips. The first ones wait for a yes, one open at a time. */
export function StreamPosts({ approved, autoPost, postNote, posts = [] }: StreamClipsStatus) {
  // The list below compares by identity, so only this post is opened up. Once it is approved or
  // skipped and no longer awaiting, the next one in order takes its place.
  const first = posts.find(({ state }) => state === 'awaiting');
  // Leaves out the whole section, dividing line included, when there is nothing to tell. A status
  // that carries no posts counts as an empty list.
  if (!postNote && autoPost !== 'declined' && !posts.length) return null;
  return (
    <section aria-label="Posts" className="-mx-3.5 mt-3.5 border-t border-line px-3.5 pt-3">
      {autoPost === 'declined' && <p className="text-ink-2">Auto-post is off for this stream.</p>}
      {postNote && <p className="text-ink-2">{postNote}</p>}
      {first && (
        <>
          <p className="flex justify-between gap-2">
            <b className="font-strong">Approve your first {approvalsWanted} auto-posts.</b>
            <span className="figures text-ink-2">
              {approved ?? 0} of {approvalsWanted} approved
            </span>
          </p>
          <p className="text-ink-2">After that, Desktop posts on its own, with 10 minutes to stop each one.</p>
        </>
      )}
      <ul>
        {posts.map((post) => (
          <li key={post.path}>{post === first ? <Asked post={post} /> : <Row post={post} />}</li>
        ))}
      </ul>
    </section>
  );
}

function Asked({ post: { description, path, title } }: { post: StreamPost }) {
  // While busy is set, Approve and Skip are disabled; Open is not tied to it.
  const busy = useStreams((streams) => streams.busy);
  return (
    <div className="py-2.5">
      <div className="flex gap-3">
        <ClipPicture path={path} className="h-[53px] w-[30px] rounded-[4px]" />
        <div className="min-w-0 flex-1">
          <b className="font-strong">{title}</b>
          <p className="max-h-24 overflow-y-auto whitespace-pre-line text-ink-2">{description}</p>
        </div>
      </div>
      <div className="mt-2.5 -ml-0.5 flex gap-1">
        <Button kind="go" disabled={busy} onClick={() => void act(() => desktop.streamClips.approvePost(path))}>
          Approve and post
        </Button>
        <Button onClick={() => void openClip({ path })}>Open</Button>
        <span className="flex-1" />
        <Button disabled={busy} onClick={() => void act(() => desktop.streamClips.skipPost(path))}>
          Skip
        </Button>
      </div>
    </div>
  );
}

function Row({ post }: { post: StreamPost }) {
  // A url decides what the row says: with one, the link "Posted" takes the place of the state's
  // words, whatever the state is.
  const { path, state, title, url } = post;
  const busy = useStreams((streams) => streams.busy);
  // An awaiting post gets no Stop, because it waits for a yes anyway and offers Skip when its turn
  // comes. After posted, refused or stopped there is nothing left to halt.
  const canStop = state === 'pending' || state === 'posting';
  return (
    <div className="flex items-center gap-3 py-1.5">
      <ClipPicture path={path} className="h-5 w-[30px] rounded-[4px]" />
      <b className="min-w-0 flex-1 truncate font-strong">{title}</b>
      <span className="text-ink-2">{url ? <TextLink href={url}>Posted</TextLink> : <PostState post={post} />}</span>
      {canStop && (
        <Button size="tool" disabled={busy} onClick={() => void act(() => desktop.streamClips.stopPost(path))}>
          Stop
        </Button>
      )}
    </div>
  );
}

function PostState({ post: { at, code, state } }: { post: StreamPost }) {
  switch (state) {
    case 'pending':
      // A pending post can be without a time at first; the countdown starts once at is set.
      return at === undefined ? 'Getting ready' : <GoesOut at={at} />;
    case 'awaiting':
      return 'Next to approve';
    case 'posting':
      return 'Posting';
    case 'posted':
      return 'Posted';
    case 'refused':
      return (code && why[code]) || 'Not posted';
    case 'stopped':
      return 'Stopped';
  }
}

function GoesOut({ at }: { at: number }) {
  // Both times are in milliseconds. Rounding up and the floor of 1 keep it from promising 0
  // minutes: 61 seconds left read 2 min, 20 seconds read 1 min, and a time already past stays at 1
  // min until the state changes.
  return `Goes out in ${Math.max(1, Math.ceil((at - useNow()) / 60_000))} min`;
}
