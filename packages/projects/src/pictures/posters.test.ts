/*
 * Drives the poster queue through two failed or skipped captures of one film and checks when the
 * record is marked as failed. Opening the film's page always throws, and in the same step changes
 * what `describe` answers, so each case decides what the queue learns about the folder after the
 * failure.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { RecentRecord } from '../list/recents.ts';
import { createPosters, type PosterParts } from './posters.ts';

test.each([
  { why: 'a film that cannot be drawn twice is not tried again as it is', then: { editedAt: 5 }, isKept: true },
  { why: 'a drive that was unplugged says nothing about its film', then: { folderGone: true }, isKept: false },
  { why: 'nor does one that no longer answers', then: { folderSilent: true }, isKept: false },
] as const)('$why', async ({ isKept, then }) => {
  const path = await mkdtemp(join(tmpdir(), 'vantora-posters-'));
  onTestFinished(() => rm(path, { recursive: true }));
  // The paragraph inside the composition matters: with an empty one the film counts as untouched
  // and its page is never opened.
  await writeFile(join(path, 'index.html'), '<div data-composition-id="film"><p>Hello</p></div>');
  const known = { path, name: 'Film', openedAt: '' };
  const project: RecentProject = { ...known, id: 'film', realPath: path };
  // With an edit time and no `posterRule`, the film counts as stale, so the first refresh does try
  // a capture.
  let now: RecentProject = { ...project, editedAt: 5 };
  let record: RecentRecord = known;
  const find = vi.fn(async (asked: string) => (asked === path ? record : undefined));
  const posters = createPosters({
    emit() {},
    shell: { can: () => true },
    projects: {
      describe: async () => now,
      isBusy: () => false,
      recents: { find, changeRecord: async (_path: string, edit: typeof keep) => keep(edit(record)) },
      stills: { posterFile: () => '', hoverFile: () => '' },
    },
    filmPages: {
      async open() {
        now = { ...project, ...then };
        throw new Error('the page could not be read');
      },
    },
    stamp: async () => false,
    whenSeen: async () => {},
    addressOf: () => '',
  } as unknown as PosterParts);
  function keep(changed: RecentRecord) {
    return (record = changed);
  }
  // Also clears the retry that the first failure sets for 15 seconds later.
  onTestFinished(posters.stop);
  // The first failure only plans another try, so nothing is marked yet. In the second round the
  // film with `editedAt: 5` fails again and is marked, while a gone or silent folder is not
  // captured at all.
  for (const [next, failed] of [
    ['/next', undefined],
    ['/last', isKept || undefined],
  ] as const) {
    posters.refresh(path);
    // Captures run one at a time, so a lookup of this second path shows that the film before it is
    // done. Each round needs a new path, as an earlier call would satisfy the wait at once.
    posters.refresh(next);
    await vi.waitFor(() => expect(find).toHaveBeenCalledWith(next), 10_000);
    expect(record.posterFailed).toBe(failed);
  }
});
