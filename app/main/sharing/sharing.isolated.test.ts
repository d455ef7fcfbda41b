/*
 * Runs the whole app against a local review service and follows one film through sharing,
 * inviting, moving, publishing, reviewing and renaming. The tests share one app, one service and
 * one film, and build on each other: later ones need the link that the first one made, and the
 * space that the moves left it in. Calls go through the app's bridge, while the service's own /dev
 * paths show what arrived there or order it to refuse requests. Work that goes on after a call has
 * answered is awaited by polling.
 */
import type { GrantAnswer, ReviewGrant, ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { ReviewComment, ReviewFeed } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { ShareState } from '@vantora/studio-contracts/bridge/areas/share.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { PageState } from '../../../dev/service/reviewPage/pageState.ts';
import { openHouse } from '../../../dev/service/house.ts';
import { exportNow } from '../exports/exportNow.testkit.ts';
import { type AppInHome, startInHome } from '../projects/app.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let app: AppInHome;
let film: string;

/**
 * A check that throws or rejects is tried again every 100 ms, for up to 60 seconds. An expectation
 * inside it may therefore fail at first without failing the test.
 */
const until = <Answer>(check: () => Answer) => vi.waitFor(check, { timeout: 60_000, interval: 100 });
/**
 * With a body this is a POST, without one a GET. An answer of 204 has no JSON to parse, so it
 * becomes an empty object.
 */
const service = async (path: string, body?: object) => {
  const answer = await fetch(house.address + path, body && { method: 'POST', body: JSON.stringify(body) });
  return (answer.status === 204 ? {} : await answer.json()) as Record<string, unknown>;
};

beforeAll(async () => {
  house = await openHouse();
  // The address is known only once the service is open, and the app starts after this, so the
  // order of these three steps matters.
  Object.assign(process.env, { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' });
  app = await startInHome({});
  film = (await app.call<{ path: string }>('projects.create', 'First boat')).path;
});
afterAll(async () => {
  await app.close();
  await house.close();
});

test('a film goes to its review page after a yes, and not before', async () => {
  expect(await app.call('review.enabled')).toBe(true);
  expect(await app.call('review.status', film)).toBeNull();
  await exportNow(app, film, 'one');
  // No answer to the upload question has been set yet, so this is the case without a yes. The
  // service's empty list proves that no page was registered either.
  expect(await app.call('review.share', film, null, 'public')).toBe('Nothing was uploaded.');
  expect(await service('/dev/reviews')).toEqual([]);

  // This is the word on the yes button of the upload question. It stays the answer for the
  // following tests until the one for public pages replaces it.
  app.recording.answer = () => 'Upload';
  const registering = { path: '/v1/vantora/review-projects', method: 'POST', how: 'refuse' };
  // What follows the colon is the owner's address, which has to turn up both in the sentence for
  // the person and in the refusal's owner.
  const body = { data: { reason: 'other_account:ben@films.test' } };
  await service('/dev/orders', { ...registering, status: 403, body });
  const refused = await app.call('review.share', film, null, 'public');
  expect(refused).toContain('belongs to ben@films.test');
  // The panel that is opened again still knows why, and leads out.
  expect(await app.call('review.status', film)).toBe(refused);
  expect(await app.call('review.refusal', film)).toEqual({ owner: 'ben@films.test' });

  // The slash at the end aims at requests below the list of projects, so registering itself passes
  // and a later step fails. That leaves a link that is registered but unopened and has no url yet;
  // the next share finishes it, as the order is used up by then.
  await service('/dev/orders', { path: '/v1/vantora/review-projects/', method: 'POST', how: 'refuse', status: 503 });
  await app.call('review.share', film, null, 'public');
  expect(await app.call('review.status', film)).toMatchObject({ unopened: true, url: null });
  const shared = await app.call<ReviewStatus>('review.share', film, null, 'public');
  expect(shared).toMatchObject({ access: 'public', space: { name: 'Ada Holm' }, version: { source: 'ready' } });
  // Sharing answers while the version may still be on its way. It has arrived when the last
  // version is current and nothing is exporting or failed.
  await until(async () =>
    expect(await app.call('review.status', film)).toMatchObject({
      version: { last: { current: true }, exporting: null, failure: null },
    }),
  );
  // The list has to match in length, too: after two refused attempts there is still one page with
  // one version.
  expect(await service('/dev/reviews')).toMatchObject([{ title: 'First boat', versions: [{ status: 'ready' }] }]);
});

test('on Home the picture of its page stands in for a poster', async () => {
  const picture = async () => {
    const list = await app.call<RecentProject[]>('projects.list');
    // The key is undefined as long as the film has no picture, which is why the next step polls
    // for it.
    return list.find(({ path }) => path === film)?.sharedThumbnail?.key;
  };
  await until(async () => expect(await picture()).toBeTruthy());
  // The address is relative, so the request has to be made in the app's page and not in this
  // process.
  const answer = await app.run<number>(`fetch('/posters/reviews/${await picture()}').then((given) => given.status)`);
  expect(answer).toBe(200);
});

test('people are invited, sent away and invited again', async () => {
  const { projectId } = await app.call<ReviewStatus>('review.status', film);
  // Each invitation has its own operation id, so the second one for the same person is a new
  // request and not a repeat of the first.
  const invite = (email: string) =>
    app.call<GrantAnswer>(
      'review.createGrant',
      film,
      { client_operation_id: crypto.randomUUID(), email, role: 'commenter', expected_revision: null },
      projectId,
    );
  const listed = () => app.call<{ items: ReviewGrant[] }>('review.grants', film, projectId);
  expect(await invite('jon@example.com')).toMatchObject({ grant: { role: 'commenter' } });
  const [{ id } = { id: '' }] = (await listed()).items;
  await app.call('review.revokeGrant', film, id, projectId);
  expect((await listed()).items).toEqual([]);
  // The same id comes back with revoked_at cleared: inviting again revives the old grant and adds
  // no second one.
  expect(await invite('jon@example.com')).toMatchObject({ grant: { id, revoked_at: null } });
  // A caller names the review project that it believes the film has. When that is not the current
  // one, the answer is a sentence and no list.
  expect(await app.call('review.grants', film, 'another')).toContain('changed meanwhile');
});

test('a link that cannot move to another workspace stays where it is, and then moves', async () => {
  await app.call('watcher.start', film);
  // With its first picture for Home the film's clips have got their ids.
  await exportNow(app, film, 'two');
  const before = await app.call<ReviewStatus>('review.status', film);
  // The public link is turned into the address of the page's data: a path of /r/abc becomes
  // /v1/vantora/reviews/abc/page. Status 200 means that the link works, 404 that it is off.
  const opens = async ({ url }: ReviewStatus) =>
    (await fetch(url!.replace('/r/', '/v1/vantora/reviews/') + '/page')).status;
  // The move breaks at a request for the film at its new place. The film must then keep both its
  // old project id and its old url.
  await service('/dev/orders', { path: '/review-films/', method: 'PUT', how: 'refuse', status: 400 });
  expect(await app.call('review.share', film, 'space-studio', 'public')).toContain('The old link still works.');
  expect(await app.call('review.status', film)).toMatchObject({ projectId: before.projectId, url: before.url });
  expect(await opens(before)).toBe(200);

  const moved = await app.call<ReviewStatus>('review.share', film, 'space-studio', 'public');
  expect(moved).toMatchObject({ space: { id: 'space-studio' }, access: 'public' });
  // A move makes a new review project in the other space, with a new id and link; the old one is
  // not carried over.
  expect(moved.projectId).not.toBe(before.projectId);
  // People still watch it there until the new page has the film.
  await until(async () => expect(await opens(before)).toBe(404));
  expect(await app.call('review.status', film)).toMatchObject({ url: moved.url, version: { last: { current: true } } });
});

test('a link that moves on first turns off the one that it left before', async () => {
  const opens = async ({ url }: ReviewStatus) =>
    (await fetch(url!.replace('/r/', '/v1/vantora/reviews/') + '/page')).status;
  // The test before left the film in space-studio. It now goes to space-ada, and the last attempt
  // is to go back to space-studio.
  const first = await app.call<ReviewStatus>('review.status', film);
  // Turning off an old link takes a DELETE. A thousand refusals outlast the app's retries for as
  // long as this test needs them.
  await service('/dev/orders', { path: '/', method: 'DELETE', how: 'refuse', status: 503, times: 1000 });
  const second = await app.call<ReviewStatus>('review.share', film, 'space-ada', 'public');
  // Two things have to be so before the next move: the first link is stuck, and the second page's
  // upload is over.
  await until(async () =>
    expect(await app.call('review.status', film)).toMatchObject({
      oldLink: { stuck: true },
      version: { exporting: null },
    }),
  );
  // A film remembers one old link. Moving on now would leave the first without anyone to turn it
  // off, so the move is refused and both pages stay up.
  expect(await app.call('review.share', film, 'space-studio', 'public')).toContain('Couldn’t move the link.');
  expect([await opens(first), await opens(second)]).toEqual([200, 200]);

  // This takes back the remaining refusals. It calls fetch itself because the helper above knows
  // only GET and POST.
  await fetch(`${house.address}/dev/orders`, { method: 'DELETE' });
  await until(async () => {
    await app.call('review.status', film);
    expect(await opens(first)).toBe(404);
  });
});

test('a public page has all of the project after a yes, and is gone when it is stopped', async () => {
  // The word of each button decides: Cancel shares nothing, and Share in the next call publishes.
  app.recording.answer = () => 'Cancel';
  expect(await app.call('share.publish', film)).toBe('Nothing was shared.');
  app.recording.answer = () => 'Share';
  const { link } = await app.call<ShareState>('share.publish', film);
  const archive = await fetch(`${link!.url}/project.zip`);
  // Right after publishing nothing differs from the page, so the count is 0. The one file written
  // next makes it 1, while the url stays the same.
  expect([archive.status, link!.changedFiles]).toEqual([200, 0]);
  await writeWhole(join(film, 'more.txt'), 'more');
  expect(await app.call('share.status', film)).toMatchObject({ link: { url: link!.url, changedFiles: 1 } });
  expect(await app.call('share.unshare', film)).toMatchObject({ link: null });
  expect((await fetch(link!.url)).status).toBe(404);
});

test('an agent settles what a reviewer has drawn, and leaves alone what others have touched meanwhile', async () => {
  const { url } = await app.call<{ url: string }>('review.status', film);
  // The last part of the link names the page: a link that ends in /r/abc gives
  // /v1/vantora/reviews/abc/page.
  const page = `/v1/vantora/reviews/${url.split('/').at(-1)}/page`;
  const { versions } = (await service(page)).data as PageState;
  const points = [
    [10, 10],
    [160, 90],
  ];
  for (const body of ['Bigger', 'Faster']) {
    const anchor = { kind: 'region', points, at: 1 };
    // The comment's text serves as its operation id, so the two count as separate requests.
    await service(page, { operationId: body, name: 'Jon', parentId: null, versionId: versions[0]!.id, body, anchor });
  }
  const read = () => app.call<ReviewFeed>('reviewFeed.read', film);
  // The pictures of the marked places may come later than the comments, so the feed is refreshed
  // until both have a frame path.
  await until(async () => {
    await app.call('reviewFeed.refresh', film);
    expect((await read()).comments).toMatchObject([
      { framePath: expect.any(String) },
      { framePath: expect.any(String) },
    ]);
  });
  const [one, other] = (await read()).comments as [ReviewComment, ReviewComment];
  expect(await app.call('reviewFeed.frame', film, one.framePath)).toContain('data:image/jpeg');

  // The rows keep the revisions as they are now, as the agent's job was given them. What changes
  // afterwards can be told by comparing.
  const rows = [one, other].map(({ body: label, id: commentId, revision, statusRevision }) => ({
    ...{ label, instruction: label, target: null },
    review: { commentId, revision, statusRevision },
  }));
  // This comes after the rows were made and before the agent runs, so the second row holds an
  // outdated status revision.
  await app.call('reviewFeed.decide', film, other.id, 'dismiss', other.statusRevision);
  // The agent reports both as done. Only the first still has the revisions that it was sent, so
  // that one is resolved and the other is superseded.
  const results = JSON.stringify({ [one.id]: 'done', [other.id]: 'done' });
  const words = `say \`<vantora-review>${results}</vantora-review>\``;
  const id = await app.call<string>('agent.run', film, words, 'claude', null, { sent: { rows, words } });
  await until(async () => {
    const jobs = await app.call<AgentJob[]>('agent.jobs', film);
    expect(jobs.find((job) => job.id === id)).toMatchObject({
      reviewCompletions: { [one.id]: 'resolved', [other.id]: 'superseded' },
    });
  });
  // The dismissal stands: the agent's late report has not turned it into an acceptance.
  expect((await read()).comments).toMatchObject([
    { status: 'resolved', resolution: 'accepted' },
    { status: 'resolved', resolution: 'dismissed' },
  ]);
});

test('a film that is renamed has the new name on its page, too', async () => {
  expect(await app.call('projects.rename', film, 'Last boat')).toMatchObject({ name: 'Last boat' });
  // The new title reaches the service after the rename has answered. The search allows for other
  // pages in the list.
  await until(async () =>
    expect(await service('/dev/reviews')).toContainEqual(expect.objectContaining({ title: 'Last boat' })),
  );
});
