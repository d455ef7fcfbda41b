import type { ReviewAnchor, ReviewComment } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { mkdir, mkdtemp, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ReviewFailed } from '../client/reviewFailed.ts';
import { createOriginCheck } from '../versions/uploadOrigins.ts';
import { mergeCommentTargets } from './commentTargets.ts';
import { commentOf, readFeedbackItem } from './feedbackItem.ts';
import { createFrameFetcher, readFrame } from './frames.ts';
import { readFeedback } from './readFeedback.ts';
import { createReviewFeeds } from './reviewFeeds.ts';
import { createThreads } from './threads.ts';

/**
 * A null `next_cursor` marks the last page, and only there does the reader need `change_cursor`,
 * which becomes the next checkpoint.
 */
const page = (next_cursor: string | null, change_cursor: string | null = null) => ({
  items: [],
  next_cursor,
  change_cursor,
});
// The first case asks twice: page one puts 'a' into the seen cursors, page two names 'a' again and
// is refused. The second ends at once, but without a checkpoint to go on from. The third is turned
// into a reset, whose message is what is matched here.
test.each([
  ['names a page twice', [page('a'), page('a')], 'paging_loop'],
  ['has no end', [page(null)], 'missing_change_cursor'],
  ['forgets where it was', [new ReviewFailed(410, 'cursor_expired')], 'The cursor is gone.'],
])('a service that %s is not followed', async (_what, answers, failure) => {
  const feedback = async () => {
    // Each call uses up one answer. A call too many would get undefined and fail with another
    // error than the expected one.
    const next = answers.shift()!;
    if (next instanceof Error) throw next;
    return next;
  };
  // The checkpoint '7' matters for the expired cursor: with neither a cursor nor a checkpoint
  // there is nothing to reset, and the service's own failure would be passed on unchanged.
  await expect(readFeedback({ feedback }, 'p', '7')).rejects.toThrow(failure);
  // Nothing left over proves that the reader went as far as the last answer before it gave up.
  expect(answers).toEqual([]);
});

test('of what a reviewer’s page has sent only what has the right form counts', () => {
  // Each wrong field has its own fallback: the number 5 becomes an empty body, the misshapen
  // region becomes no anchor, and the blank title is trimmed to nothing and then counts as null.
  // The version id is sound, so the origin itself survives.
  const given = {
    id: 'a',
    body: 5,
    anchor: { kind: 'region', points: 'no' },
    origin_version: { version_id: 'v', title: ' ' },
  };
  // 'yes' is no boolean and so reads as false, and a null `deleted_at` means that the comment
  // still stands.
  const comment = commentOf(readFeedbackItem({ ...given, forwarded: 'yes', deleted_at: null })!, null);
  expect(comment).toMatchObject({ body: '', author: 'Reviewer', anchor: null, forwarded: false, deleted: false });
  expect(comment.origin).toMatchObject({ versionId: 'v', title: null });
  // The id has no fallback because picture paths are built from it: one that could climb out of
  // the folder discards the whole comment.
  expect(readFeedbackItem({ id: '../a' })).toBeUndefined();
});

/**
 * The cast lets these comments carry just the fields that the merge cases depend on. The
 * coordinate space is 960 by 540, half the film's size further down.
 */
const comment = (id: string, anchor: ReviewAnchor, versionId = 'v2') =>
  ({
    id,
    anchor,
    boardTarget: null,
    framePath: `.vantora/review-frames/${id}.jpg`,
    origin: { versionId, width: 960, height: 540 },
  }) as ReviewComment;
/**
 * Its points are in the reviewer's 960 by 540 space, so in a film of 1920 by 1080 they double:
 * [10, 20] becomes [20, 40], as in `mark`.
 */
const drawn = comment('a', { kind: 'region', points: [[10, 20], [30, 40]], elements: ['title'] }); // prettier-ignore
const feed = {
  latestVersionId: 'v2',
  comments: [
    drawn,
    comment('b', { kind: 'range', start: 1, end: 2 }),
    comment('old', { kind: 'range', start: 1, end: 2 }, 'v1'),
  ],
};
const mark = { kind: 'pen', points: [[20, 40], [60, 80]] }; // prettier-ignore
const gesture = { label: 'x', target: null };
// Each row gives the chosen comment ids, the request as it stands and just what is added to it.
// Comment 'old' belongs to v1 while the latest version is v2, so it adds its picture but no
// target, and its gesture even loses its `moment`. With two ids and one gesture the pairing is
// unclear, and nothing is added.
test.each([
  [
    'its drawing in the film’s pixels',
    ['a'],
    {},
    { mark, target: { kind: 'region', elements: ['title'] }, reviewFrame: drawn.framePath },
  ],
  [
    'what the person has not pointed at themselves',
    ['b'],
    { target: { kind: 'slot', track: 1, start: 0 } },
    { reviewFrame: '.vantora/review-frames/b.jpg' },
  ],
  ['only the picture of an older video', ['old'], {}, { reviewFrame: '.vantora/review-frames/old.jpg' }],
  [
    'a gesture each',
    ['a', 'b'],
    { gestures: [gesture, gesture] },
    {
      gestures: [
        { ...gesture, mark, target: { kind: 'region', elements: ['title'] } },
        { ...gesture, target: { kind: 'range', start: 1, end: 2 } },
      ],
    },
  ],
  [
    'no time of an older video',
    ['old', 'b'],
    {
      gestures: [
        { ...gesture, moment: 1 },
        { ...gesture, moment: 1 },
      ],
    },
    { gestures: [gesture, { ...gesture, moment: 1, target: { kind: 'range', start: 1, end: 2 } }] },
  ],
  ['nothing where gestures are missing', ['a', 'b'], { gestures: [gesture] }, {}],
] as const)('a request gets of reviewers’ comments %s', (_what, ids, request, added) => {
  const size = { width: 1920, height: 1080 };
  expect(mergeCommentTargets(feed, size, ids, request as Parameters<typeof mergeCommentTargets>[3])).toEqual(added);
});

test('a decision and a reply are checked before they leave, and a refusal is told as what it is', async () => {
  const sent: string[] = [];
  const refusal = (reason: string) => new ReviewFailed(409, reason);
  const threads = createThreads({
    client: {
      // Rejects with the comment's id as the reason, so that a test picks the refusal by its id:
      // 'forwarded' keeps that name, and any other reason under status 409 becomes 'conflict'.
      setStatus: (_project, id) => Promise.reject(refusal(id)),
      reply: async (_project, _id, { body }) => void sent.push(body),
    },
    ...{ isOn: async () => true, projectFor: async () => 'p', refresh: async () => {} },
  });
  // A revision must be a whole number, so 1.5 throws before the client is asked.
  await expect(threads.decide('/p', 'a', 'dismiss', 1.5)).rejects.toThrow('not a thread decision');
  // Two blanks are trimmed to an empty text, which is refused; the operation id has nine
  // characters and is valid.
  await expect(threads.reply('/p', 'a', '  ', 'operation')).rejects.toThrow('not a reply');
  expect(await threads.decide('/p', 'forwarded', 'dismiss', 1)).toEqual({ ok: false, reason: 'forwarded' });
  expect(await threads.decide('/p', 'else', 'reopen', 1)).toEqual({ ok: false, reason: 'conflict' });
  // The text is sent trimmed. `push` is voided, so the answer carries no revision and null is
  // reported.
  expect([await threads.reply('/p', 'a', ' Yes ', 'operation'), sent]).toEqual([
    { ok: true, statusRevision: null },
    ['Yes'],
  ]);
});

test('a reviewer’s picture is read from the project alone', async () => {
  const project = await mkdtemp(join(tmpdir(), 'frames-'));
  onTestFinished(() => rm(project, { recursive: true }));
  await mkdir(join(project, '.vantora/review-frames'), { recursive: true });
  await writeFile(join(project, 'secret.jpg'), 'secret');
  await symlink(join(project, 'secret.jpg'), join(project, '.vantora/review-frames/a.jpg'));
  // The path has the right form, so only the comparison with its resolved location reveals the
  // link.
  await expect(readFrame(project, '.vantora/review-frames/a.jpg')).rejects.toThrow('may not be a link');
  await expect(readFrame(project, 'secret.jpg')).rejects.toThrow('not a review frame');
  // A missing picture is an ordinary case and gives null rather than an error.
  expect(await readFrame(project, '.vantora/review-frames/b.jpg')).toBeNull();

  // Written while the app was closed, and taken back.
  await writeFile(join(project, '.vantora/review-frames/gone.jpg'), 'picture');
  // This fetcher has never fetched anything, so it can learn of gone.jpg only by listing the
  // folder on the first `keepOnly`.
  const frames = createFrameFetcher({ project, service: () => undefined, onFetched: () => {}, onStale: () => {} });
  await frames.keepOnly(new Set(['a']));
  expect(await readdir(join(project, '.vantora/review-frames'))).toEqual(['a.jpg']);
});

test('a film is put only where it is meant to go', () => {
  // Blanks around an entry and an empty entry after the comma are tolerated.
  const may = createOriginCheck(' https://films.test , ', { local: false });
  const addresses = [
    'https://films.test/a',
    'https://films.test:8443/a',
    'http://127.0.0.1:1/a',
    'https://me@films.test/a',
  ];
  // The match is on the exact origin: another port, plain HTTP on the own machine without `local`,
  // and a user name in the address are all refused.
  expect(addresses.map(may)).toEqual([true, false, false, false]);
  expect(createOriginCheck('', { local: true })('http://127.0.0.1:1/a')).toBe(true);
  // A trailing slash, plain HTTP and a wildcard fail when the check is made, not when an address
  // is first tested.
  for (const wrong of ['https://films.test/', 'http://films.test', 'https://*.test'])
    expect(() => createOriginCheck(wrong, { local: true })).toThrow('exact HTTPS origin');
});

test('comments leave the screen with the account that may see them', async () => {
  let signedIn = true;
  const onChange = vi.fn();
  // Neither promise ever settles, so a started feed stays at 'loading' and `onChange` can be
  // attributed to the account change.
  const feeds = createReviewFeeds({
    client: { project: () => new Promise(() => undefined), feedback: () => new Promise(() => undefined) },
    projectFor: async () => (signedIn ? 'p' : null),
    fingerprintOf: async () => '',
    service: () => undefined,
    ...{ isWatched: () => true, isShown: () => true, onChange },
  });
  // Reading also puts the folder among the followed ones, without which the account changes below
  // would pass it by.
  expect(await feeds.read('/film' as Folder)).toMatchObject({ state: 'loading' });
  signedIn = false;
  await feeds.accountChanged();
  // With no project to be found for the folder, an empty feed is told, which clears what the page
  // was showing.
  expect(onChange).toHaveBeenLastCalledWith(expect.objectContaining({ state: 'none', comments: [] }));
  signedIn = true;
  await feeds.accountChanged();
  // The feed was started anew by the account change alone, with no second `read`.
  expect(feeds.known('/film' as Folder)).toMatchObject({ state: 'loading' });
  feeds.stopAll();
});
