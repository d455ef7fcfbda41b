/*
 * Keeps what a person has begun to write in a folder of the app's data, and moves it along with
 * its project. Both calls go through `check` first, which throws before the drafts are touched.
 */
import { createKeptDrafts } from '@vantora/projects/keptDrafts.ts';
import type { draftsBridge } from '@vantora/studio-contracts/bridge/areas/drafts.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { isPersonsPage } from '../server/isPersonsPage.ts';

export function buildDraftHandlers({ joints, mainWindow, paths }: Host): Handlers<typeof draftsBridge> {
  const drafts = createKeptDrafts(join(paths.data, 'drafts'));
  // Not waited for, and a failure is only noted, so the handlers are there whatever becomes of the
  // sweep.
  void mainWindow.opened.then(drafts.sweep).catch((failure: unknown) => noteError(failure, 'drafts'));

  joints.hear('projectMove', async (from) => async (at) => {
    if (at !== undefined && at !== from) await drafts.move(from, at);
  });

  /** What the person writes elsewhere is nothing for a page that was opened for one project. */
  function check(event: CallEvent, project: Folder | null): Folder | null {
    // A tab opened for project A passes with A. With project B, or with null, it passes only if
    // isPersonsPage accepts it.
    const isOwn = event.sender.kind === 'tab' && project !== null && event.sender.projectPath === project;
    if (!isOwn && !isPersonsPage(event)) throw new Refusal('This page may read the drafts of its own project alone.');
    return project === null ? null : String(project);
  }
  return {
    'drafts:keep': (event, name, project, draft) => drafts.keep(name, check(event, project), draft),
    'drafts:read': (event, name, project) => drafts.read(name, check(event, project)),
  };
}
