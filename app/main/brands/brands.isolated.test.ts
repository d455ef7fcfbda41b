import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { readStandInLog } from '@vantora/runs/standInLog.testkit.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openHouse } from '../../../dev/service/house.ts';
import { type AppInHome, startInHome } from '../projects/app.testkit.ts';
import { studioOf } from '../studio/studioService.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let app: AppInHome;
let film: string;
const until = <Answer>(check: () => Answer) => vi.waitFor(check, { timeout: 60_000, interval: 100 });

beforeAll(async () => {
  house = await openHouse();
  // Set before the app starts, so that it signs in to this house from the beginning. The log path
  // can be set just after the start, because it lies in the app's home.
  Object.assign(process.env, { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' });
  app = await startInHome({});
  process.env.VNA_STANDIN_LOG = app.at('agents.log');
  film = (await app.call<{ path: string }>('projects.create', 'First boat')).path;
});
afterAll(async () => {
  // The app goes first, as it may still call the house while it closes.
  await app.close();
  await house.close();
});

async function ask(words: string) {
  const id = await app.call<string>('agent.run', film, words, 'claude', null, {});
  const find = async () => (await app.call<AgentJob[]>('agent.jobs', film)).find((job) => job.id === id);
  await until(async () => expect((await find())?.status).toBe('done'));
  // The newest entry with these words is taken: a test that asks the same thing several times must
  // not read an earlier prompt. Both steps need the job to be done.
  const { prompt } = (await readStandInLog(app.at('agents.log'))).findLast((one) => one.prompt.includes(words))!;
  return { prompt, log: JSON.stringify((await find())!.log) };
}

test('the agent of a request is told of the project’s kit, and finds its logo in the project', async () => {
  const steps = async () => (await studioOf(app.host).histories.historyFor(film)).list().length;
  expect(await app.call('brandKits.picked', film)).toBe('default');
  await app.call('brandKits.pick', film, 'kit-nattlys');
  const before = await steps();
  // A message does not wait long: what has not come by then is here with the next one.
  const logo = await until(async () => {
    // Each try sends a new message, because a prompt that went out without the logo never gets it
    // later.
    const { prompt } = await ask('Say hello');
    expect(prompt).toContain('Colors: Roast #2A1A12 (primary)');
    // Without a match `exec` gives null, and reading from it throws, which makes `until` try
    // again.
    return /assets\/brand-kit\/kit-nattlys\/Logo-for-light[\w.-]+\.png/.exec(prompt)![0];
  });
  expect(existsSync(join(film, logo))).toBe(true);
  // The logo was copied in, yet the history has no more steps than before: an undo must not take
  // the kit's files away.
  expect(await steps()).toBe(before);
  // Null means no kit at all, unlike 'default', which stands for the workspace's own.
  await app.call('brandKits.pick', film, null);
  expect((await ask('Say goodbye')).prompt).not.toContain('brand kit');
});

test('a page shows a kit’s files, and adds what the person drops and chooses', async () => {
  const kit = await app.call<BrandKit>('brandKits.read', 'kit-holm');
  const address = await app.call<string>('brandKits.media', kit.doc!.spec!.marks![0]!.path);
  // Runs inside the page. With `crossOrigin` set, the picture loads just if the answer permits it,
  // so the width proves that the page may use it.
  const width = `new Promise((settle, fail) => {
    const picture = Object.assign(new Image(), { crossOrigin: 'anonymous', onload: () => settle(picture.width), onerror: fail });
    picture.src = ${JSON.stringify(address)};
  })`;
  expect(await app.run(width)).toBeGreaterThan(200);
  // A path that climbs out of the kit's folder gets no address.
  expect(await app.call('brandKits.media', '_s3/kit-holm/../x.png')).toBeNull();

  await writeFile(app.at('tone.md'), 'Calm.');
  // The fixed revision 3 is answered with a request to try once more; the revision read above is
  // accepted below.
  expect(await app.call('brandKits.addContext', 'kit-holm', 3, [app.at('tone.md')])).toContain('once more');
  // Stands in for the person's choice in the file dialog, which 'files' opens.
  app.recording.answer = () => [app.at('tone.md')];
  const more = await app.call<BrandKit>('brandKits.addContext', 'kit-holm', kit.revision, 'files');
  expect(more.doc!.assets).toHaveLength(3);
});

test('an agent reads the brand of a website that has no kit', async () => {
  const plans = { ada: { credits: 1e6 } };
  // The purse is filled before the question, for the account that the app is signed in with.
  await fetch(`${house.address}/dev/purses`, { method: 'POST', body: JSON.stringify({ plans }) });
  expect((await ask('call brand.readSite {"site":"holm.example"}')).log).toContain('Holm Ferries');
});
