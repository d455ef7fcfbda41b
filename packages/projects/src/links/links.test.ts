/*
 * Checks the way of a shared project from link text to finished folder. The first table needs only
 * `readAppLink`; the later tests pack a zip in memory, serve it from a local server and let the
 * real opener fetch, unpack and place it in a temporary home. `open` ties these together and hands
 * back the outcome as text beside the home's lists, so success and failure are compared alike.
 */
import { filesUnder } from '@vantora/media/received/receivedFiles.ts';
import { type Zipped, zipOf } from '@vantora/system/files/zip/zip.testkit.ts';
import { createHash } from 'node:crypto';
import { readFile, readdir } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

import { makeHome } from '../list/list.testkit.ts';
import { readAppLink } from './appLinks.ts';
import { isBoardHanded } from './handedBoard.ts';
import { createArchiveOpener } from './openArchive.ts';

const site = 'https://archives.test';
const sha256 = 'ab'.repeat(32);
/**
 * A valid link exactly at the size limit; `changes` replaces a parameter or adds an unknown one.
 */
const openLink = (changes: Record<string, string> = {}) =>
  `vantora://open?${new URLSearchParams({ url: `${site}/a.zip`, sha256, bytes: '2147483648', name: ' Boat/ ', ...changes }).toString()}`;

// The second column is the expected link or share when it is accepted, else the refusal's reason
// or `app`. The sizes stand on both sides of the limit: 2147483648 is still taken, 2147483649 is
// `too-large`.
test.each([
  ['https://open?x', 'app'],
  ['vantora://callback?code=1', 'app'],
  [openLink(), { url: `${site}/a.zip`, sha256, bytes: 2 ** 31, name: 'Boat-' }],
  [openLink({ bytes: '2147483649' }), 'too-large'],
  [openLink({ bytes: '01' }), 'bytes'],
  [openLink({ sha256: sha256.toUpperCase() }), 'sha256'],
  [openLink({ url: 'https://archives.test:8443/a.zip' }), 'host'],
  [openLink({ url: 'https://me@archives.test/a.zip' }), 'host'],
  [openLink({ more: '1' }), 'params'],
  [`${openLink()}&name=Two`, 'params'],
  [openLink().replace('open?', 'open/path?'), 'shape'],
  ['vantora://share?token=abcdefgh&handoff=ABCDEF12', { token: 'abcdefgh', versionId: null, handoffId: 'abcdef12' }],
  ['vantora://share?version=v1', 'token'],
  ['vantora://share?token=a%2Fb', 'token'],
  ['vantora://share?token=abcdefgh&token=abcdefgh', 'params'],
  ['vantora://share?token=abcdefgh&constructor=1', 'params'],
])('%s', (link, read) => {
  const found = readAppLink(link, [site]);
  if (found.kind === 'project') expect(found.link).toEqual(read);
  else if (found.kind === 'share') expect(found.share).toEqual(read);
  else expect(found.kind === 'refused' ? found.reason : found.kind).toBe(read);
});

/**
 * `wrong` overrides the true digest, so the served file no longer fits its link. The opener gets
 * the link as an object and not as text, so the check of archive sites plays no part and a plain
 * local address will do.
 */
async function open(files: Zipped[], wrong: { sha256?: string } = {}) {
  const zip = zipOf(files);
  // Port 0 lets the system pick a free one, which is why the address is read only after
  // `listening`.
  const server = createServer((_, answer) => answer.end(zip)).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await new Promise((settle) => server.once('listening', settle));
  const { at, listed, recents, root } = await makeHome();
  const received: string[] = [];
  const opener = createArchiveOpener({
    recents,
    placeForNew: async () => ({ folder: root }),
    recordReceived: async (_project, paths) => received.push(...paths),
  });
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/a`;
  const digest = createHash('sha256').update(zip).digest('hex');
  const opening = opener({ url, sha256: digest, bytes: zip.length, name: 'Boat', ...wrong });
  // Either way a string: the project's path, or the message of the failure.
  const end = await opening.then(
    ({ path }) => path,
    (failure: Error) => failure.message,
  );
  return { end, at, listed, received, recents, root };
}

/**
 * The least that passes for a project here; `folder` needs its closing slash, since it is put
 * straight before the names.
 */
const film = (folder = ''): Zipped[] => [
  { name: `${folder}index.html`, text: 'film' },
  { name: `${folder}meta.json`, text: '{}' },
];

test.each(['', 'Their film/'])(
  'an archive’s project becomes one of the person’s, without what runs: %s',
  async (top) => {
    const more = ['.git/hooks/run', '.vantora/chats.json', 'node_modules/a.js', 'media/a.txt'];
    const files = [...film(top), ...more.map((name) => ({ name: top + name, text: name }))];
    // The `__MACOSX` entry lies at the top in both runs. With `Their film/` it must not count as a
    // second entry, or the single folder would not be found.
    const { end, listed, received, recents, root } = await open([{ name: '__MACOSX/x' }, ...files]);
    expect(end).toBe(join(root, 'Boat'));
    const kept = ['index.html', 'media/a.txt', 'meta.json'];
    // `project.json` is in the folder but not among the received files, because the app writes it
    // itself.
    expect([(await filesUnder(end)).toSorted(), received.toSorted()]).toEqual([[...kept, 'project.json'], kept]);
    expect([await listed(), (await recents.find(end))?.received]).toEqual([['Videos/Vantora/Boat'], true]);
    expect(JSON.parse(await readFile(join(end, 'project.json'), 'utf8'))).toMatchObject({ name: 'Boat' });
  },
);

// With `a/` and `b/` neither the top nor a single folder is a project. The second case names a
// digest that the served zip doesn't have. In both the root must end up empty, without a half-made
// folder.
test.each([
  { why: 'two projects', files: [...film('a/'), ...film('b/')], says: /^This archive is not a Vantora project/ },
  { why: 'another file than was named', files: film(), wrong: { sha256 }, says: /could not be downloaded/ },
])('$why: nothing is left of it', async ({ files, wrong, says }) => {
  const { end, root } = await open(files, wrong);
  expect(end).toMatch(says);
  expect(await readdir(root)).toEqual([]);
});

test('a project that was handed over for its storyboard opens on it for ten minutes', async () => {
  const handed = { name: '.vantora/desktop-cta.json', text: '{"at":1000,"doc":"storyboard"}' };
  const { end } = await open([...film(), handed]);
  // The file says 1000: a clock before that counts as not fresh, 600_999 is 599_999 ms later and
  // still within, and 601_000 is exactly 600_000 ms later and no longer.
  const answers = [0, 1000, 600_999, 601_000].map((now) => isBoardHanded(end, now));
  expect(await Promise.all(answers)).toEqual([false, true, true, false]);
});
