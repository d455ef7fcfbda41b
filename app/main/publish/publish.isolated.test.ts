/*
 * Runs the app against a local stand of the service and walks one project through each refusal to
 * a single published post. The steps of the test build on each other: the connection, then the
 * export, then the yes.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openHouse } from '../../../dev/service/house.ts';
import { exportNow } from '../exports/exportNow.testkit.ts';
import { type AppInHome, startInHome } from '../projects/app.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let app: AppInHome;
let film: string;

const form = { title: 'First boat', privacy_status: 'unlisted', made_for_kids: false };
const publish = (more: object = {}, platform = 'youtube') =>
  app.call<{ error_code?: string; stage?: string }>('publish.publish', film, { ...form, ...more }, platform);
const service = async (path: string, body?: object) => {
  // Without a body the second argument is undefined, which makes this a plain GET.
  const answer = await fetch(house.address + path, body && { method: 'POST', body: JSON.stringify(body) });
  return answer.status === 204 ? [] : ((await answer.json()) as object[]);
};

beforeAll(async () => {
  house = await openHouse();
  // Set before the app starts, so that it starts with them.
  Object.assign(process.env, { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' });
  app = await startInHome({});
  film = (await app.call<{ path: string }>('projects.create', 'First boat')).path;
});
afterAll(async () => {
  await app.close();
  await house.close();
});

test('nothing leaves before the person has said yes, and one yes is one post', async () => {
  expect(await publish()).toMatchObject({ error_code: 'not_connected' });
  await service('/dev/posts', { connected: [`${house.accounts.people[0]!.id} youtube`] });
  expect(await publish()).toMatchObject({ error_code: 'no_export' });

  await exportNow(app, film, 'boat');

  expect(await publish({ thumbnail_at_seconds: 5 })).toMatchObject({ error_code: 'invalid_thumbnail_at_seconds' });
  expect(await publish({ scheduled_at: '' })).toMatchObject({ error_code: 'invalid_scheduled_at' });
  expect(await publish({}, 'myspace')).toMatchObject({ error_code: 'feature_disabled' });
  // No answer has been set yet, so the question itself ends this attempt.
  expect(await publish()).toMatchObject({ error_code: 'publish_declined' });
  expect([await service('/dev/posts'), await service('/dev/reviews')]).toEqual([[], []]);

  app.recording.answer = () => 'Publish';
  // Holds the film's PUT back for a second, which keeps the run uploading for longer.
  await service('/dev/orders', { path: '/review-films/', method: 'PUT', how: 'delay', seconds: 1 });
  const answers = await Promise.all([publish(), publish()]);
  // Compared as sets, since either call may be the one that gets through.
  expect(new Set(answers.map((answer) => answer.error_code ?? answer.stage))).toEqual(
    new Set(['already_publishing', 'uploading']),
  );
  // Its folder takes the new name when the post needs it no more.
  await app.call('projects.rename', film, 'Second boat');
  // Tried again until it passes. The project is looked up anew each time because its path changes
  // with the rename.
  const look = async () => {
    const [project] = await app.call<{ path: string }[]>('projects.list');
    expect(project?.path).toMatch(/Second boat$/);
    expect(await app.call('publish.status', project!.path)).toMatchObject({ lastJob: { status: 'published' } });
  };
  await vi.waitFor(look, { timeout: 60_000, interval: 500 });
  // Two calls were made at once, and one post came of them.
  expect(await service('/dev/posts')).toHaveLength(1);
});
