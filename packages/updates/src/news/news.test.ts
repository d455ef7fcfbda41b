/*
 * Checks what is told after a launch and what is accepted from a build's notes. The first test
 * plays a series of launches against one `news.json`, so each launch depends on what the earlier
 * ones wrote there. The second gives the reader malformed and foreign content and compares what is
 * left.
 */
import type { ChangelogEntry } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { readChangelog, readReleaseNotes } from './releaseNotes.ts';
import { whatsNewSince } from './whatsNewSince.ts';

/** "b102 hotfix": its label, and its kind or the earlier build that it repeats. */
function entryOf(words: string): ChangelogEntry {
  const [build, more] = words.split(' ');
  // "b106 b104" becomes an entry with `earlier: 'b104'`, "b105 hotfix" one with a kind, and "b104"
  // a plain release.
  const marks = more?.startsWith('b') ? { earlier: more } : { ...(more && { kind: more }) };
  return readChangelog([{ build, title: words, ...marks }])[0]!;
}

test.each<{ why: string; launches: string[]; changelog?: string; told: unknown[] }>([
  { why: 'a first launch is celebrated, and told no news', launches: ['b100', 'b100'], told: ['installed', null] },
  { why: 'all that was passed over', launches: ['b101', 'b104', 'b104'], told: ['installed', 'b104+b103+b102', null] },
  { why: 'a fix gives way to the release before it', launches: ['b101', 'b102'], told: ['installed', null] },
  { why: 'which is told beside it', launches: ['b102', 'b105'], told: ['installed', 'b104+b105+b103'] },
  {
    why: 'offline, the next launch tells',
    launches: ['b103', 'offline b104', 'b104'],
    told: ['installed', null, 'b104'],
  },
  { why: 'going back is no news', launches: ['b104', 'b103', 'b104'], told: ['installed', null, 'b104'] },
  { why: 'a repetition is told once', launches: ['b101', 'b107'], told: ['installed', 'b107+b105+b104+b103+b102'] },
])('what a launch tells: $why', async ({ launches, told }) => {
  const folder = await mkdtemp(join(tmpdir(), 'news-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  // From b101 to b107, b106 drops out because it repeats b104, which is told by itself. From b101
  // to b102 there is only a hotfix and no release to lead with, so nothing is told.
  const all = ['b107', 'b106 b104', 'b105 hotfix', 'b104', 'b103', 'b102 hotfix', 'b101', 'b100'].map(entryOf);
  const heard: unknown[] = [];
  for (const launch of launches) {
    const build = launch.split(' ').at(-1)!;
    // Nothing found stands for no connection: the file then keeps the older build, and the next
    // launch of b104 still has its news.
    const online = async <Found>(found: Found) => (launch.startsWith('offline') ? undefined : found);
    const news = await whatsNewSince(join(folder, 'news.json'), {
      build,
      read: () => online(all.find((entry) => entry.build === build)),
      changelog: () => online(all),
      installedAs: 'Vantora',
    });
    // The leading entry comes first, then those told beside it: from b102 to b105 the hotfix b105
    // follows the release b104.
    if (!news || 'installed' in news) heard.push(news && 'installed');
    else heard.push([news, ...(news.since ?? [])].map((entry) => entry.build).join('+'));
  }
  expect(heard).toEqual(told);
});

test('of a build’s notes only plain words and the makers’ own pictures are taken', () => {
  const folder = 'https://releases.example/prod';
  const notes = {
    schema: 1,
    build: 'b7',
    title: ` Four\ncameras ${'x'.repeat(80)}`,
    date: '2026-12-28T10:00Z',
    kind: 'odd',
  };
  const scenes = [
    { headline: 'Talks', image: 'b7/talk.webp', capture: 'http://elsewhere.example/a.mp4', seconds: 4 },
    { line: 'without a headline' },
  ];
  // "Four cameras " has 13 characters, which leaves 47 of the 60 for the x's. The unknown kind,
  // the unencrypted film from another host and the scene without a headline are dropped, and the
  // rest of the notes survives.
  expect(readReleaseNotes({ ...notes, scenes, new: ['One', 2, ''] }, 'b7', folder)).toEqual({
    ...{ build: 'b7', title: `Four cameras ${'x'.repeat(47)}`, date: '2026-12-28', also: [], improved: [], fixed: [] },
    new: ['One'],
    scenes: [{ headline: 'Talks', image: `${folder}/b7/talk.webp`, seconds: 4 }],
  });
  // Without scenes, title and summary make up a single one.
  const alone = readReleaseNotes({ ...notes, title: 'Fixes', summary: 'Sound.' }, 'b7', folder);
  expect(alone?.scenes).toEqual([{ headline: 'Fixes', line: 'Sound.' }]);
  expect(
    [
      { ...notes, schema: 2 },
      { ...notes, build: 'b8' },
    ].map((one) => readReleaseNotes(one, 'b7', folder)),
  ).toEqual([undefined, undefined]);
});
