/*
 * Takes the clips of one stream and leads the better ones through consent, checks and a wait to
 * publishing. The state lives in the closure of createPosting: a record that callers read as a
 * copy, and maps by clip folder for timers, approvals and running checks. Offers run one after
 * another on a promise chain, while sending starts from a timer or an approval and may overlap
 * with later checks. A post can be stopped during an await, so the steps look at its state or at
 * an abort signal again before they go on.
 */
import type { PostGrant } from '@vantora/publish/grants.ts';
import type { PublishForm } from '@vantora/studio-contracts/publish/publishFields.ts';
import {
  isPublishFailure,
  type PublishFailure,
  type PublishProgress,
} from '@vantora/studio-contracts/publish/publishRecords.ts';
import {
  approvalsWanted,
  type StreamPost,
  type StreamPosting,
} from '@vantora/studio-contracts/streams/streamStatus.ts';
import type { Epoch, Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { Decoration } from '../clips/makeClip.ts';
import { formOfPost, isDelicate, titleOfPost } from './postForm.ts';

export interface OfferedClip {
  path: Folder;
  title: string;
  why: string;
  score: number;
  /** Where the moment is in the clip, where that is known. */
  peakOut?: Seconds | undefined;
  /**
   * Still a promise, so a clip can be offered before its words are ready. If it fails, the offer
   * ends before a post is listed.
   */
  decorated: Promise<Decoration>;
}

export interface AutoPostParts {
  /** The YouTube channel's name; nothing without one. */
  channel: () => Promise<string | undefined>;
  /** The person's yes, once for each stream. */
  confirm: (channelTitle: string) => Promise<boolean>;
  mint: (grant: PostGrant) => PostGrant;
  revoke: (grant: PostGrant) => void;
  /** Tells a project's newest export from any later one. */
  exportKey: (project: Folder) => Promise<string | undefined>;
  /** Only the film that was looked at. */
  allow: (grant: PostGrant, project: Folder, file: string, key?: string) => Promise<boolean | 'clip_changed'>;
  publish: (
    grant: PostGrant,
    project: Folder,
    form: PublishForm,
    hear: (progress: PublishProgress) => void,
  ) => Promise<PublishFailure | { ok: true }>;
  cancel: (project: Folder) => void;
  /** Exports the clip, and answers the file. */
  render: (project: Folder, signal: AbortSignal) => Promise<string>;
  /** How likely each stretch of its sound is music, from 0 to 1. */
  musicScores: (file: string, signal: AbortSignal) => Promise<number[]>;
  notify: (notice: { title: string; body: string }) => void;
  approvals: { count: (channel: string) => Promise<number>; add: (channel: string) => Promise<void> };
  flagOn: () => Promise<boolean>;
  now: () => Epoch;
  holdMs?: number;
}

/** As the form promises. */
const mostPosts = 5;
const grantMs = 24 * 60 * 60_000;
const usualHoldMs = 10 * 60_000;
/** Of a clip's score. */
const leastScore = 4;
/** The height of it is more telling than its first frame. */
const coverAfter: Seconds = 0.3;
/**
 * A stretch counts as music from 0.5, and the clip is refused once half of them do: 3 of 6 is
 * enough, 2 of 6 is not.
 */
const music = { score: 0.5, share: 0.5 };
const canStop = new Set<StreamPost['state']>(['pending', 'awaiting', 'posting']);
/**
 * A refused or stopped post gives its place back to a later clip; one that is out keeps it.
 */
const holdsPlace = new Set<StreamPost['state']>([...canStop, 'posted']);

const count = (step: string, fields: Record<string, string | number> = {}) =>
  track('desktop_stream_clips_autopost', { step, ...fields });

/** Posts the best clips of one stream. The first ones wait for a yes, the others for a while in which they can be stopped. */
export function createPosting(parts: AutoPostParts, stream: { channel: string | null }, onChange: () => void) {
  const { approvals, holdMs = usualHoldMs, now } = parts;
  const told: StreamPosting = { autoPost: 'off', posts: [], approved: null };
  const closed = new AbortController();
  const holds = new Map<Folder, NodeJS.Timeout>();
  const awaiting = new Map<Folder, { grant: PostGrant; form: PublishForm }>();
  const checks = new Map<Folder, AbortController>();
  /** Of one clip at a time: what its check is at. */
  let checking = '';
  /** Stopped while they were being handed over, when there was nothing to call off yet. */
  const stopWanted = new Set<Folder>();
  // Each offer waits for the one before it. That is what lets a single variable say which check is
  // running, and keeps two offers from taking the same last place.
  let chain: Promise<unknown> = Promise.resolve();
  let isOver = false;

  // Runs once, as soon as posting is created, and its promise is shared by the offers. Null means
  // that nothing is posted: no channel, a no, or closed in the meantime.
  async function askConsent(): Promise<PostGrant | null> {
    const channelTitle = await parts.channel();
    if (isOver) return null;
    if (channelTitle === undefined) {
      told.postNote = 'No YouTube channel is connected, so nothing is posted. The clips are made all the same.';
      onChange();
      return null;
    }
    told.autoPost = 'asking';
    onChange();
    const isYes = await parts.confirm(channelTitle);
    if (isOver) return null;
    count(isYes ? 'consented' : 'declined');
    told.autoPost = isYes ? 'on' : 'declined';
    onChange();
    return isYes ? parts.mint({ channelTitle, cap: mostPosts, expiresAt: now() + grantMs }) : null;
  }
  // A failed question counts as no consent, so offers end quietly instead of failing one by one.
  const consent = askConsent().catch((failure: unknown) => {
    noteError(failure, 'streamClipsAutoPostConsent');
    return null;
  });

  // Brings a post to its end. The description and the time go, as they concern a post that may
  // still go out.
  function settle(post: StreamPost, state: 'refused' | 'stopped' | 'posted', more: Partial<StreamPost> = {}): void {
    delete post.description;
    delete post.at;
    Object.assign(post, more, { state });
    count(state);
    onChange();
  }

  async function offer(clip: OfferedClip): Promise<void> {
    const grant = await consent;
    const placed = told.posts.filter(({ state }) => holdsPlace.has(state)).length;
    // A clip dropped here is not listed and not tried again, even if a place becomes free later.
    if (!grant || isOver || clip.score < leastScore || placed >= mostPosts) return;
    const words = await clip.decorated;
    if (isOver) return;
    const { path, title, why } = clip;
    const post: StreamPost = { path, title: titleOfPost({ ...words, title }), state: 'pending' };
    told.posts.push(post);
    onChange();
    if (isDelicate(words)) return settle(post, 'refused', { code: 'delicate_words' });
    // A peak at 12 seconds gives a cover at 12.3; an unknown one leaves the choice open.
    const coverAt = clip.peakOut === undefined ? undefined : clip.peakOut + coverAfter;
    const form = formOfPost({ ...words, title, why, channel: stream.channel, coverAt });
    const stop = new AbortController();
    checks.set(path, stop);
    try {
      await check(post, { grant, form }, AbortSignal.any([closed.signal, stop.signal]));
    } catch (failure) {
      // Stopping and closing both settle the post before they abort, so an abort arrives here with
      // the state already changed and is not taken for a failed check.
      if (post.state !== 'pending') return;
      noteError(failure, `streamClipsAutoPost${checking}`);
      settle(post, 'refused', { code: 'check_failed' });
    } finally {
      checks.delete(path);
    }
  }

  // Ends with the post refused, waiting for a yes, or held on a timer. The signal is looked at
  // again after the awaits, since a part may finish in spite of an abort.
  async function check(post: StreamPost, to: { grant: PostGrant; form: PublishForm }, signal: AbortSignal) {
    const { path } = post;
    checking = 'Export';
    const file = await parts.render(path, signal);
    signal.throwIfAborted();
    checking = 'Music';
    const key = await parts.exportKey(path);
    const scores = await parts.musicScores(file, signal);
    signal.throwIfAborted();
    // Without this, 0 / 0 would give NaN, which is not >= 0.5, and a clip with nothing measured
    // would pass as free of music.
    if (!scores.length) throw new Error("The clip's sound had nothing to check for music.");
    const share = scores.filter((score) => score >= music.score).length / scores.length;
    if (share >= music.share) {
      const percent = (part: number) => Math.round(part * 100);
      count('music_held', { music_share: percent(share), music_max: percent(Math.max(...scores)) });
      return settle(post, 'refused', { code: 'music' });
    }
    checking = 'Allow';
    const allowed = await parts.allow(to.grant, path, file, key);
    signal.throwIfAborted();
    // False becomes the general code, while 'clip_changed' is passed on as it is.
    if (allowed !== true) return settle(post, 'refused', { code: allowed || 'auto_publish_not_allowed' });
    // Read anew for each clip, so approvals given meanwhile count. Until there are enough, the
    // post waits without a timer.
    if ((await approvals.count(to.grant.channelTitle)) < approvalsWanted) {
      signal.throwIfAborted();
      awaiting.set(path, to);
      Object.assign(post, { state: 'awaiting', description: to.form.description });
      count('awaiting');
      return onChange();
    }
    signal.throwIfAborted();
    post.at = now() + holdMs;
    holds.set(
      path,
      setTimeout(() => void send(post, to), holdMs),
    );
    parts.notify({ title: 'Posting in 10 minutes', body: `${post.title}. Open Vantora to stop it.` });
    onChange();
  }

  async function send(post: StreamPost, { form, grant }: { grant: PostGrant; form: PublishForm }): Promise<void> {
    holds.delete(post.path);
    const isOn = await parts.flagOn();
    // The post may have been stopped while the flag was read. From here to 'posting' there is no
    // await, so a stop finds it in one state or the other.
    if (post.state !== 'pending') return;
    if (!isOn) return settle(post, 'stopped');
    delete post.at;
    post.state = 'posting';
    onChange();
    try {
      const answer = await parts.publish(grant, post.path, form, ({ error_code: code, job, stage }) => {
        // Reports can still arrive after the post has ended, and must not settle it twice.
        if (post.state !== 'posting') return;
        if (stage === 'done') settle(post, 'posted', job?.url ? { url: job.url } : {});
        else if (stage === 'failed')
          settle(post, code === 'cancelled' ? 'stopped' : 'refused', { ...(code && { code }) });
      });
      if (isPublishFailure(answer)) settle(post, 'refused', { code: answer.error_code });
      else if (stopWanted.has(post.path)) parts.cancel(post.path);
    } catch (failure) {
      noteError(failure, 'streamClipsAutoPostPublish');
      // A report may have ended the post before the failure came; that ending stands.
      if (post.state === 'posting') settle(post, 'refused', { code: 'request_failed' });
    }
  }

  const find = (path: Folder) => told.posts.find((post) => post.path === path && canStop.has(post.state));

  return {
    // Copies the posts as well, so changes made by a caller do not reach the state kept here.
    told: (): StreamPosting => ({ ...told, posts: told.posts.map((post) => ({ ...post })) }),
    /** One that has not gone out yet. */
    find,
    offer(clip: OfferedClip): void {
      chain = chain.then(() => offer(clip)).catch((failure: unknown) => noteError(failure, 'streamClipsAutoPost'));
    },

    async approve(path: Folder): Promise<void> {
      const [post, to] = [find(path), awaiting.get(path)];
      if (!post || !to) return;
      // Removed before the first await, so a second yes for the same clip finds nothing and cannot
      // send it twice.
      awaiting.delete(path);
      delete post.description;
      post.state = 'pending';
      told.approved = (told.approved ?? 0) + 1;
      count('approved');
      onChange();
      // A yes that could not be stored is only noted, and the post goes out without a hold all the
      // same.
      await approvals
        .add(to.grant.channelTitle)
        .catch((failure: unknown) => noteError(failure, 'streamClipsAutoPostApprove'));
      await send(post, to);
    },
    stop(path: Folder): void {
      const post = find(path);
      if (!post) return undefined;
      if (post.state === 'posting') {
        stopWanted.add(path);
        // The state stays 'posting' here; it becomes 'stopped' when the publisher reports the job
        // as cancelled.
        return parts.cancel(path);
      }
      awaiting.delete(path);
      clearTimeout(holds.get(path));
      holds.delete(path);
      settle(post, 'stopped');
      checks.get(path)?.abort();
    },
    skip(path: Folder): void {
      const post = find(path);
      // Unlike stop, this acts only on a post that waits for a yes: for others delete answers
      // false and nothing changes.
      if (!post || !awaiting.delete(path)) return;
      count('skipped');
      settle(post, 'stopped');
    },

    /** What is on its way goes on; nothing else goes out. */
    close(): void {
      // Set first, so that an offer or the question of consent ends when it comes back from its
      // await.
      isOver = true;
      for (const timer of holds.values()) clearTimeout(timer);
      awaiting.clear();
      for (const post of told.posts) if (post.state === 'pending' || post.state === 'awaiting') settle(post, 'stopped');
      closed.abort();
      void consent.then((grant) => grant && parts.revoke(grant));
    },
  };
}

export type Posting = ReturnType<typeof createPosting>;
