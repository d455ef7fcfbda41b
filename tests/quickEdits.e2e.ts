/*
 * Makes a seeded series of quick edits to one film in the app and expects an empty list of things
 * that were not true. `prepare` also sets `project`, so the test can use that folder once the app
 * is open.
 */
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';
import { giveEditIds, openFilmByHand } from './handEdits.testkit.ts';
import { editQuickly } from './quickEdits.testkit.ts';

/** `QUICK_EDITS=200 QUICK_EDITS_SEED=7 npm test -- tests/quickEdits` goes on for longer, and another way. */
const { QUICK_EDITS: count = 80, QUICK_EDITS_SEED: seed = 1 } = process.env;

declare module 'vitest' {
  interface TaskMeta {
    /** A failure counts, though the next attempt might pass. */
    once?: true;
  }
}

let app: AppInTab;
let project: string;
beforeAll(async () => {
  const prepare = (projects: string) => giveEditIds((project = join(projects, 'Ferry')));
  app = await openAppInTab({ Ferry: 'launch' }, { prepare });
});
afterAll(() => app.close());

// Ten seconds are allowed for each edit: 80 edits get 800 seconds, 200 get 2000. `Number` is
// needed because environment values are strings.
test(
  'edits that follow each other at any pace are all true: on the timeline, in the file, in the picture, in the history',
  { meta: { once: true }, timeout: Number(count) * 10_000 },
  async () => {
    const hands = await openFilmByHand(app.page(), project, /First boat to Holm/);
    expect(await editQuickly(hands, { count: Number(count), seed: Number(seed) })).toEqual([]);
  },
);
