/*
 * Fills the popover for one post with its facts, links and numbers, and offers to dismiss,
 * reconnect, post again or delete. PostDetails derives what it shows from the post and the
 * account's status, while PostActions appears only if the status lists actions among its features,
 * and keeps its own busy mark, error line and delete question. An act goes through the calendar
 * store, which reads the month and the notices again on success; the popover then closes, while a
 * failure leaves it open with a line of text.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { PostNumbers } from '../insights/PostNumbers.tsx';
import { platformWords } from '../platforms.data.ts';
import { usePublish } from '../publishStates.ts';
import { ACCOUNT, choosePlatform, connect, publishState } from '../publishStore.ts';
import { act, readMonth, readNotices, type PostAct } from './calendarStore.ts';
import { detailOf, type PublishPost } from './posts.ts';
import { chipOf, timeOf } from './postWords.ts';

/** One post: when it went out, how it does, and what can be done about it. */
export function PostDetails({ onClose, post }: { post: PublishPost; onClose: () => void }) {
  const words = platformWords[post.platform];
  const status = usePublish((all) => all[ACCOUNT]?.status);
  // YouTube's connection has a field of its own, the others are looked up by platform. When none
  // is found the numbers may still show, since only canReadStats set to false hides them.
  const connection = post.platform === 'youtube' ? status?.connection : status?.connections?.[post.platform];
  const detail = detailOf(post);
  const path = post.projectPath;
  // Parts that are false, null or empty are filtered out before joining, so a scheduled post shows
  // no visibility and leaves no stray dot.
  const about = [chipOf(post), timeOf(post), post.kind === 'published' && capital(post.visibility), post.channel];
  return (
    <>
      <span className="flex items-start gap-2">
        <b className="min-w-0 flex-1 text-read font-strong">{post.title}</b>
        <IconButton size="mini" label="Close" onClick={onClose}>
          <Icon name="close" size={13} />
        </IconButton>
      </span>
      <p className="flex items-center gap-1.5 text-ink-2">
        <Icon name={words.icon} size={13} />
        <span className="min-w-0 truncate">{about.filter(Boolean).join(' · ')}</span>
      </p>
      {detail && <p className="mt-2 text-ink-2">{detail}</p>}
      {post.kind === 'published' && post.link && connection?.canReadStats !== false && (
        <PostNumbers id={post.id} platform={post.platform} />
      )}
      <span className="mt-2.5 flex flex-wrap gap-1">
        {post.link ? (
          <ExternalLinkButton href={post.link}>{words.openOn}</ExternalLinkButton>
        ) : (
          post.view === 'unknown_outcome' && (
            <ExternalLinkButton href={words.check.href}>Open {words.check.place}</ExternalLinkButton>
          )
        )}
        {path && <Button onClick={() => void navigateTo({ kind: 'project', path })}>Open project</Button>}
      </span>
      {status?.features?.actions && <PostActions post={post} onClose={onClose} />}
    </>
  );
}

/**
 * Null passes through, so a missing visibility drops out of the line, while "public" becomes
 * "Public".
 */
const capital = (words: string | null) => words && words.charAt(0).toUpperCase() + words.slice(1);

const doneWords: Partial<Record<string, string>> = { job_not_found: 'This post is gone.' };

function PostActions({ onClose, post }: { post: PublishPost; onClose: () => void }) {
  // Holds the name of the running action instead of a flag, so only its own button shows as busy.
  const [busy, setBusy] = useState<string | null>(null);
  const [line, setLine] = useState('');
  const [isDeleting, setDeleting] = useState(false);
  const { id, kind, platform, projectPath, view } = post;
  const generic = 'That didn’t work. Try again.';

  async function run(what: PostAct) {
    setBusy(what);
    const failure = await act(what, id);
    setBusy(null);
    // By now the store has already begun to read both lists again, so closing is all that is left.
    if (!failure) return onClose();
    // The error line is drawn only beside the ordinary buttons, so the delete question has to
    // close for it to be seen.
    setDeleting(false);
    setLine(doneWords[failure.error_code] ?? generic);
  }
  async function reconnect() {
    setBusy('reconnect');
    await connect(ACCOUNT, platform);
    // Read from the store after the wait, because the values of this render are older than the
    // sign-in.
    const { connect: ended, error } = publishState(ACCOUNT);
    // Both lists are read again however the sign-in ended, and the button doesn't wait for them.
    void Promise.all([readMonth(true), readNotices()]);
    setBusy(null);
    setLine(error || ended === 'timed_out' ? generic : '');
  }
  async function again() {
    if (projectPath === null) return;
    // The platform is chosen before the project opens, so the choice is already made when that
    // page appears.
    choosePlatform(projectPath, platform);
    await navigateTo({ kind: 'project', path: projectPath });
  }
  // The question takes the place of the buttons and the error line. Both wordings lead to
  // deleteJob, and focus starts on Keep.
  if (isDeleting)
    return (
      <div role="group" aria-label="Delete this post?" className="mt-2.5 rounded-control bg-hover p-2.5">
        <p>
          {kind === 'scheduled' ? 'It won’t be posted.' : 'It goes off this list. What is on the platform stays there.'}
        </p>
        <span className="mt-2 flex gap-1">
          <Button kind="danger" busy={busy === 'deleteJob'} onClick={() => void run('deleteJob')}>
            Delete
          </Button>
          <Button autoFocus disabled={busy !== null} onClick={() => setDeleting(false)}>
            Keep
          </Button>
        </span>
      </div>
    );
  return (
    <div className="mt-1 flex flex-wrap gap-1 border-t border-line pt-1.5">
      {view && !post.acknowledged && (
        <Button busy={busy === 'acknowledge'} onClick={() => void run('acknowledge')}>
          Dismiss
        </Button>
      )}
      {view === 'reconnect' && (
        <Button busy={busy === 'reconnect'} onClick={() => void reconnect()}>
          Reconnect
        </Button>
      )}
      {view && projectPath && <Button onClick={() => void again()}>Post again</Button>}
      <Button onClick={() => setDeleting(true)}>Delete</Button>
      {line && (
        <p role="status" className="w-full text-failed">
          {line}
        </p>
      )}
    </div>
  );
}
