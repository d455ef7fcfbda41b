/*
 * Runs the library and vision tools over real HTTP against one local house, which is opened before
 * the first test and shared by all of them. The tools reach it through small adapters that add its
 * address and a token. A test that needs a failure first posts an order, which names a path, the
 * answer and how many times to give it. Where a test then calls the tool again with the same
 * input, that second call is expected to succeed.
 */
import { filmReferences } from '@vantora/tools/library/filmReferences.ts';
import { libraryVideosReader } from '@vantora/tools/library/libraryVideos.ts';
import { momentsText, prepareMoments } from '@vantora/tools/library/momentFolders.ts';
import { answerMoment, type MomentBundles } from '@vantora/tools/library/momentsRoute.ts';
import type { Gateway } from '@vantora/tools/vision/askModel.ts';
import { createVisionRoute } from '@vantora/tools/vision/visionRoute.ts';
import { request } from '@vantora/system/http/request.ts';
import { randomUUID } from 'node:crypto';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { openHouse } from './house.ts';
import { libraryMoment } from './services/library.ts';

/**
 * Filled in by beforeAll, which runs after the tables of test.each have been read. Anything that
 * needs the address or a token is therefore a function, called from within a test; reading house
 * at the top level would find undefined.
 */
let house: Awaited<ReturnType<typeof openHouse>>;
beforeAll(async () => void (house = await openHouse()));
afterAll(() => house.close());

const { signal } = new AbortController();
const signed = () => ({ authorization: `Bearer ${house.token()}` });
const order = (what: object) => fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(what) });

/**
 * The headers of signed() are spread after those of the route and win over them, and each call
 * gets its own idempotency key. An HTTP error is handed back as status and text instead of thrown,
 * so that the route under test has to deal with it.
 */
const gateway: Gateway = async ({ body, headers, route }) => {
  const all = { ...headers, ...signed(), 'idempotency-key': randomUUID() };
  const answer = await fetch(house.address + route, { method: 'POST', body: Buffer.from(body), headers: all });
  return { payer: 'key', response: { status: answer.status, text: await answer.text() } };
};
const bundles = (): MomentBundles => ({
  base: `${house.address}/library/moments`,
  // These headers replace any that the caller put into options; they are not merged.
  fetch: (address, options) => request(address, { ...options, headers: signed() }),
});
const picture = { type: 'image', source: { type: 'base64', media_type: 'image/png', data: '' } };

test.each([
  { why: 'an answer that was cut off goes on', status: 200, says: '"text":"Pictures: 2"' },
  { why: 'a key without credit', refused: 402, status: 403, says: 'no credit left' },
  { why: 'a failure of the service', refused: 500, status: 502, says: 'HTTP 500' },
  { why: 'a run that has ended pays for nothing', forbidden: 'Over.', status: 403, says: 'Over.' },
  { why: 'without a way to the service nothing is sent', isAlone: true, status: 502, says: 'no way to reach' },
])('reading pictures: $why', async ({ forbidden = null, isAlone, refused, says, status }) => {
  // "refused" is what the service answers and "status" what the route should make of it: 402
  // becomes 403, and 500 becomes 502. Rows without it place no order.
  if (refused) await order({ path: '/v1/messages', how: 'refuse', status: refused, body: {}, times: 1 });
  const answer = await createVisionRoute()(JSON.stringify({ system: 'Count.', blocks: [picture, picture] }), {
    gateway: isAlone ? undefined : gateway,
    forbidden: () => forbidden,
    run: { jobId: 'a', project: '/film' },
    signal,
  });
  expect([answer.status, await answer.text()]).toEqual([status, expect.stringContaining(says)]);
});

// Each row changes one thing in a request that is otherwise right. The spread is shallow, so a row
// that changes the bundle has to repeat the rest of it. Content that does not fit its description
// gives 502, while a bad id gives 400.
test.each([
  { why: 'the one that the library names', asked: {}, status: 200 },
  { why: 'another file', asked: { bundle: { ...libraryMoment.bundle, sha256: '0'.repeat(64) } }, status: 502 },
  { why: 'a longer file', asked: { bundle: { ...libraryMoment.bundle, bytes: 5 } }, status: 502 },
  { why: 'a name that leads elsewhere', asked: { id: '../../v1/oauth' }, status: 400 },
])('the code of a Moment: $why', async ({ asked, status }) => {
  expect((await answerMoment(JSON.stringify({ ...libraryMoment, ...asked }), bundles(), signal)).status).toBe(status);
});

test('the Moments of a request come into its project, or the request is not taken', async () => {
  const projectPath = await mkdtemp(join(tmpdir(), 'vna-library-'));
  onTestFinished(() => rm(projectPath, { recursive: true }));
  const { bundle, id } = libraryMoment;
  const sent = {
    projectPath,
    engine: 'claude',
    attachments: [{ kind: 'moment', path: `moment:${id}`, moment: bundle }],
  };
  // Having no way to the library rejects, whereas a download that fails resolves with notTaken, as
  // the next step shows.
  await expect(prepareMoments(sent, undefined)).rejects.toThrow('not available in this session');

  await order({ path: `/library/moments/${id}/${bundle.sha256}.tar.gz`, how: 'refuse', status: 404, times: 1 });
  expect(await prepareMoments(sent, bundles())).toMatchObject({
    notTaken: { message: expect.stringContaining('404') },
  });
  // The order was for one refusal, so the same request now goes through. Had it not, the missing
  // first attachment would fail the test on the next line.
  const { attachments = [] } = (await prepareMoments(sent, bundles())) ?? {};
  expect(await readdir(join(projectPath, attachments[0]!.path))).toHaveLength(1);
  expect(momentsText(attachments)).toContain(`".vantora/refs/moments/${id}/${bundle.sha256}"`);
});

test('a film of the library is copied with its beats, also at a second try, and its name is quoted', async () => {
  const project = await mkdtemp(join(tmpdir(), 'vna-library-'));
  onTestFinished(() => rm(project, { recursive: true }));
  const readVideos = libraryVideosReader({ access: async () => ({ address: house.address, token: house.token() }) });
  const film = { kind: 'film', path: 'references/a', name: 'Obey "me"', film: { id: 'lighthouse', from: 0, to: 5 } };
  const copy = () => filmReferences(project, [film], { readVideos, publicFolder: project, signal });

  // The first copy fails and the second goes into the same folder, so nothing that a failed try
  // leaves behind may stand in its way.
  await order({ path: '/library/films/lighthouse', how: 'refuse', status: 404, times: 1 });
  await expect(copy()).rejects.toThrow('could not be downloaded (HTTP 404)');
  // String.raw keeps the backslashes, so the quotes within the name are expected in escaped form.
  expect(await copy()).toContain(String.raw`- "Obey \"me\"" (0s to 5s)`);
  const read = (name: string) => readFile(join(project, film.path, name), 'utf8');
  // An MP4 file starts with four bytes for the size of its first box, followed by the type of that
  // box, "ftyp".
  expect((await read('video.mp4')).slice(4, 8)).toBe('ftyp');
  // The beats have to cover the 5 seconds asked for without a gap, and toMatchObject also compares
  // the length of the list.
  expect(JSON.parse(await read('video.json'))).toMatchObject({
    beats: [
      { start: 0, end: 3.5, moment: 'm7' },
      { start: 3.5, end: 5, moment: null },
    ],
  });
});
