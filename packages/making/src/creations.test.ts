/*
 * Runs `createCreations` against a local service and checks both what lands in the project and
 * what was charged. A test makes a temporary project, may order some trouble from the service, and
 * then starts one or more launches on the same folder; killing one and starting another plays a
 * restart. A later launch takes up unfinished work when its `list` is called, not when it is
 * created. The service is shared by all tests of this file, so it is reset before each of them,
 * and the counts of charges rely on that.
 */
import type { Access } from '@vantora/account/access.ts';
import { openPayer } from '@vantora/account/paying/openPayer.ts';
import type { CreationRequest, CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import { randomUUID } from 'node:crypto';
import { cp, mkdir, mkdtemp, readdir, readFile, rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { openHouse } from '../../../dev/service/house.ts';
import { clipRecipeOf } from './clipRecipe.ts';
import { createCreations } from './creations.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
beforeAll(async () => void (house = await openHouse({ scale: 0.25 })));
afterAll(() => house.close());
beforeEach(() => fetch(`${house.address}/dev/reset`, { method: 'POST' }));

/**
 * Runs the check again every 50 ms until it no longer throws, so an `expect` inside it is a
 * condition to wait for and fails the test only after a minute.
 */
const until = (check: () => Promise<unknown>) => vi.waitFor(check, { timeout: 60_000, interval: 50 });
const order = (what: object) => fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(what) });
const charges = async () => (await (await fetch(`${house.address}/dev/ledger`)).json()) as { item: string }[];

async function newProject() {
  const project = await mkdtemp(join(tmpdir(), 'vna-making-'));
  // Vitest runs these callbacks in reverse order. A launch made after the project is therefore
  // stopped before the folder is removed. They can be registered only while a test runs, so
  // neither helper belongs in a hook.
  onTestFinished(() => rm(project, { recursive: true, force: true }));
  await mkdir(join(project, 'assets'));
  return project;
}

/** One launch of the app, with the person signed in as `owner`. `kill` leaves everything as it is at that moment. */
function launch(owner = 'ada', more: Partial<Parameters<typeof createCreations>[0]> = {}) {
  const stop = new AbortController();
  onTestFinished(() => stop.abort());
  const token = house.tokenOf(owner);
  const { address } = house;
  // All three service addresses point at the local service, so the token decides which account a
  // launch acts for.
  const access: Access = { token, owner, named: null, zentrik: address, zentrikApi: address, snipfoldApi: address };
  const features = new Set(['image', 'video', 'sound', 'speech']);
  const payer = openPayer({
    access: async () => access,
    address: async () => address,
    keyRejected: () => undefined,
    ownKey: async () => undefined,
    plan: async () => ({ subscribed: true, canPay: true, spend: features, free: new Set(), left: 9 }),
    forgetPlan: () => {},
    confirmed: async () => true,
  });
  // The payer is always there and agrees to each payment, so what fails in these tests comes from
  // the service, the wish or the account. `more` is spread last and can replace any part, as the
  // voice test does with `keepWords`.
  const creations = createCreations({
    payer: () => payer,
    serviceAddress: async () => address,
    // Copies straight into `assets` under the name it is given, which lets the tests check the
    // endings of the paths.
    async importFile(project, file, name) {
      await cp(file, join(project, 'assets', name));
      return `assets/${name}`;
    },
    changed: () => {},
    signal: stop.signal,
    pollMs: 20,
    pausesMs: [20, 20, 20],
    ...more,
  });
  // After the abort `follow` records no failure, so the row stays `running` on disk and the next
  // launch goes after it again.
  return { ...creations, kill: () => stop.abort() };
}

const picture: CreationRequest = { kind: 'image', prompt: 'Gulls at dawn' };
const clip: CreationRequest = { kind: 'video', prompt: 'Gulls at dawn', duration: 5 };
/**
 * A function, because each call must give a new id: generating again with the same id changes the
 * existing row instead of adding one.
 */
const ui = () => ({ id: randomUUID(), via: 'ui' }) as const;

test.each([
  { why: 'the answer to the order is lost', path: '/v3/images', how: 'drop' },
  { why: 'half an answer comes', path: '/v3/images', how: 'cut' },
  { why: 'the service is busy', path: '/v3/images', how: 'busy', seconds: 0 },
  { why: 'the file breaks off, three times', path: '/made/', how: 'cut', times: 3 },
  { why: 'the network lets no file pass', path: '/made/', how: 'refuse', status: 403, times: 99 },
  { why: 'the link has expired', path: '/made/', how: 'refuse', status: 403 },
])('a picture is in the project, and paid once, though $why', async ({ why: _, ...trouble }) => {
  // `why` only names the case; the remaining fields go to the service as they are.
  const project = await newProject();
  await order(trouble);
  const { generate, list } = launch();
  await generate(project, picture, ui());
  const [row] = await list(project);
  // The 1 comes from `nameOf`, which numbers pictures from `index + 1`.
  expect(row).toMatchObject({ state: 'done', message: null, files: [{ path: expect.stringMatching(/ 1\.png$/) }] });
  const png = await readFile(join(project, row!.files[0]!.path));
  // Bytes 1 to 3 of a PNG file spell "PNG". Comparing the length with the recorded `bytes` catches
  // a file that broke off on the way.
  expect([png.length, png.subarray(1, 4).toString()]).toEqual([row!.files[0]!.bytes, 'PNG']);
  expect(await charges()).toHaveLength(1);
});

test.each([
  { why: 'while the clip was being made', path: '/v3/models/videos/', method: 'GET', how: 'delay', seconds: 0.5 },
  { why: 'while the clip came over', path: '/made/', how: 'delay', seconds: 0.5 },
])('a clip comes into the project, paid once, though the app was killed $why', async ({ why: _, ...slow }) => {
  const project = await newProject();
  await order(slow);
  const first = launch();
  // Not awaited, since the launch is to be killed halfway.
  void first.generate(project, clip, ui());
  // The kill has to come after the order is on record and charged: killed earlier, the launch
  // would leave nothing paid for to bring in. With a slow download the test also waits for
  // `unsaved` in the record, so that the kill falls in the transfer and not in the making.
  await until(async () => expect(await readdir(join(project, '.vantora/paid-calls'))).toHaveLength(1));
  await until(async () => expect(await charges()).toHaveLength(1));
  if (slow.path === '/made/')
    await until(async () => {
      const [record] = await readdir(join(project, '.vantora/paid-calls'));
      expect(await readFile(join(project, '.vantora/paid-calls', record!), 'utf8')).toContain('unsaved');
    });
  first.kill();

  const second = launch();
  // Each `list` both takes up the work and reads the rows. Calling it over and over is harmless,
  // because `follow` hands back the run already under way for a row.
  await until(async () =>
    expect(await second.list(project)).toMatchObject([
      { state: 'done', files: [{ path: expect.stringMatching(/mp4$/) }] },
    ]),
  );
  expect(await charges()).toHaveLength(1);

  // Under another name it is still known how it was made.
  const [{ files }] = (await second.list(project)) as [CreationRow];
  await rename(join(project, files[0]!.path), join(project, 'assets/gulls.mp4'));
  const recipe = await clipRecipeOf(project, 'assets/gulls.mp4');
  expect(JSON.parse(await readFile(join(project, recipe!.path), 'utf8'))).toMatchObject({
    request: clip,
    seed: expect.any(Number),
  });
});

test('where in the film a thing comes outlasts the launch, and is told to one window alone', async () => {
  const project = await newProject();
  const targets = [
    { place: { start: 2, track: 1, seconds: 4 } },
    { replaces: { vnaId: 'v7', sourceFile: 'scenes/a.html', label: 'Gulls', shown: 'assets/old.png' } },
  ];
  const wishes = targets.map((target) => ({ ...ui(), target }));
  const first = launch();
  // One after the other, so that the rows stand in the order of `targets` for the comparison
  // below.
  for (const wish of wishes) await first.generate(project, picture, wish);
  first.kill();
  const { list, takePlace } = launch();
  expect(await list(project)).toMatchObject(targets);
  for (const { id } of wishes)
    expect(await Promise.all([takePlace(project, id), takePlace(project, id)])).toEqual([true, false]);
  for (const row of await list(project)) expect([row.place, row.replaces]).toEqual([undefined, undefined]);
});

test('what another account has paid for waits for that account', async () => {
  const project = await newProject();
  await order({ path: '/v3/models/videos/', method: 'GET', how: 'delay', seconds: 0.5 });
  const first = launch('ada');
  void first.generate(project, clip, ui());
  await until(async () => expect(await charges()).toHaveLength(1));
  await until(async () => {
    const [record] = await readdir(join(project, '.vantora/paid-calls'));
    expect(await readFile(join(project, '.vantora/paid-calls', record!), 'utf8')).toContain('unsaved');
  });
  first.kill();
  // Same folder, other account. The row turns to `waiting` and not to `failed`, and `list` follows
  // waiting rows as well, so the owner's next launch can finish it.
  const { list } = launch('studio');
  await until(async () =>
    expect(await list(project)).toMatchObject([
      { state: 'waiting', message: expect.stringContaining('Restore its original account') },
    ]),
  );
  const back = launch('ada');
  await until(async () => expect(await back.list(project)).toMatchObject([{ state: 'done' }]));
});

test('a voice is chosen before it speaks, and what it says is known', async () => {
  const project = await newProject();
  const heard: string[] = [];
  const keepWords = async (_project: string, _path: string, words: { text: string }[]) =>
    heard.push(...words.map(({ text }) => text));
  const { generate, list } = launch('ada', { keepWords });
  const line = { kind: 'voice', prompt: '“The boat leaves.”' } as const;
  // Refused by `creationRequest` before any row is stored, so the list later holds only the second
  // try, at index 0.
  await expect(generate(project, line, ui())).rejects.toThrow('Choose a voice first');
  await generate(project, { ...line, voice_id: 'voice01' }, ui());
  // The first word is `The` without its quotation mark, because the voice body strips the quotes
  // around the whole prompt.
  expect([heard, (await list(project))[0]!.files.length]).toEqual([['The', 'boat', 'leaves.'], 1]);
});

test('a refusal is told, costs nothing, and the next try is a new order', async () => {
  const project = await newProject();
  const { generate, list } = launch();
  const wish = ui();
  // Resolves although the service refuses: once the row is stored, a failure is written into it
  // and not thrown.
  await generate(project, { ...picture, prompt: 'Something forbidden' }, wish);
  const declined = expect.stringContaining('declined this prompt');
  expect(await list(project)).toMatchObject([{ state: 'failed', message: declined, files: [] }]);
  expect(await charges()).toEqual([]);
  // The same id as before, so the failed row is overwritten in place and the list still has one
  // entry.
  await generate(project, picture, wish);
  expect(await list(project)).toMatchObject([{ state: 'done', message: null }]);
  // Here `generate` itself rejects, since the id is checked before anything else.
  await expect(generate(project, picture, { id: 'abc', via: 'ui' })).rejects.toThrow('must be a UUID');
});

test('a made file that was moved is known again, one that was deleted is missing', async () => {
  const project = await newProject();
  const { generate, list } = launch();
  await generate(project, { ...picture, num_images: 2 }, ui());
  const [first, second] = (await list(project))[0]!.files;
  await mkdir(join(project, 'assets/boats'));
  await rename(join(project, first!.path), join(project, 'assets/boats/dawn.png'));
  await rm(join(project, second!.path));
  // The files keep their order: the first is found at its new path, the second stays in the row,
  // marked as missing.
  expect((await list(project))[0]!.files).toMatchObject([{ path: 'assets/boats/dawn.png' }, { missing: true }]);
});
