/*
 * Keeps two stores under the data folder, known repositories and chosen draft paths, and passes
 * repositories through `offerRepos` before a page gets them. Kept drafts are offered again at
 * install, and a choice in the folder dialog adds to them. Job events and project moves go to the
 * known repositories.
 */
import { createKnownRepos, repositoryAt } from '@vantora/tools/repos/knownRepos.ts';
import type { reposBridge } from '@vantora/studio-contracts/bridge/areas/repos.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { normalize } from '@vantora/system/paths/pathKey.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createDraftPaths } from '@vantora/projects/draftPaths.ts';
import { join } from 'node:path';
import { offerRepos } from '../runs/checkAttachments.ts';
import { runsOf } from '../runs/runService.ts';
import { isPersonsPage } from '../server/isPersonsPage.ts';
import type { Host } from '../host.ts';

/** Picking code for a request: what agents then read with the repo tools. */
export function installRepos(host: Host): void {
  const { cleanup, handlers, joints, paths, shell } = host;
  const repos = createKnownRepos(join(paths.data, 'repos.json'));
  const drafts = createDraftPaths(join(paths.data, 'draft-paths.json'));
  // Not awaited, so installing goes on while the drafts are read.
  void drafts
    .restoreDraftPaths()
    .then((kept) => offerRepos(kept.map(repositoryAt)))
    .catch((failure: unknown) => noteError(failure, 'draftPaths'));

  // Works in two steps: the outer function gets the old place, the one it returns gets the new
  // one. Without a new place nothing is moved.
  joints.hear('projectMove', async (from) => (to) => to && repos.moved(from, to));

  handlers.add({
    'repos:list': async (event, project) => (isPersonsPage(event) ? offerRepos(await repos.list(project)) : []),
    async 'repos:choose'() {
      const chosen = await inDialog(() => shell.dialogs.open({ folder: true }));
      // If nothing comes back from `offerRepos`, the default makes `repo` null, so nothing is kept
      // and the page gets null.
      const [repo = null] = offerRepos(chosen.map(normalize).map(repositoryAt));
      // A failure to keep the path is noted, and the page still gets its repository.
      if (repo) await drafts.keep(repo.path).catch((failure: unknown) => noteError(failure, 'keepDraftPath'));
      return repo;
    },
  } satisfies Handlers<typeof reposBridge>);

  cleanup.add(
    runsOf(host).table.onEvent(({ job }) => {
      // Asked at each event rather than once at install.
      if (flagNow('desktop-repos'))
        void repos.follow(job).catch((failure: unknown) => noteError(failure, 'rememberRepos'));
    }),
  );
}
