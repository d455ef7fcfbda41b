/*
 * Builds the versions service, once per app, by giving createProjectVersions what it needs of the
 * app: copying, naming and trashing projects, their histories, whether work is going on, and
 * events for the page. The functions here hold little logic of their own; they join the project,
 * history and podcast services and fix the order in which these are called.
 */
import { records } from '@vantora/podcast/projectPaths.ts';
import { createProjectVersions } from '@vantora/podcast/versions/projectVersions.ts';
import { platformWords } from '@vantora/studio-contracts/platformWords.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { projectsOf } from '../projects/projectService.ts';
import { createThrowAway } from '../projects/trashProjects.ts';
import { studioOf } from '../studio/studioService.ts';
import { podcastOf } from './podcastService.ts';

/** The versions of a recording's edit, each a project of the person's. */
export const versionsOf = oncePerApp((host: Host) => {
  const projects = projectsOf(host);
  const { histories } = studioOf(host);
  const { runs } = podcastOf(host);
  const throwAway = createThrowAway(projects, host);

  /** A film of another format is made by an agent from its own card, which goes on when the page shows another version. */
  function isBusy(project: Folder, { toLeave = false } = {}): boolean {
    // A podcast run keeps the project busy whatever `toLeave` says.
    if (runs.busy(project) !== undefined) return true;
    const live = (host.joints.ask('jobs')?.list(project) ?? []).filter(isLive);
    // `every` is true for an empty list, so the length is asked as well: without it, a project
    // that is busy with something other than a live job could be left. With two live jobs, one on
    // its card with a formatSkill and one not, the project stays busy too.
    const goOnAlone = live.length > 0 && live.every(({ shownOn, formatSkill }) => shownOn === 'card' && formatSkill);
    return projects.isBusy(project) && !(toLeave && goOnAlone);
  }

  return createProjectVersions({
    places: projects.ownFolders,
    async copyProject(project, name, shares) {
      // The copy is made of what is in the project, so changes still being written have to land
      // first.
      await histories.personWritesSettled(project);
      const { path } = await projects.maker.duplicate(project, { name, pickFreeName: true, shares, source: 'version' });
      await projects.present(path);
      return path;
    },
    nameOf: async (project) => (await projects.recents.find(project))?.name ?? 'Film',
    rename: projects.renames.rename,
    async trash(project) {
      await throwAway(project);
      // Sent after the project is thrown away; if that fails, nothing is announced.
      host.emit('projects:changed', { path: project });
    },
    async discard(project) {
      await throwAway(project, true);
      host.emit('projects:changed', { path: project });
    },
    isBusy,
    stepsOf: async (project) => (await histories.historyOrNone(project))?.list() ?? [],
    besideHistory: histories.amend,
    async episodeSeconds(project) {
      // A record that cannot be read ends as null, the same answer as for a duration that is no
      // number.
      const rows = (await readJsonOr(join(project, records.episode), null).catch(() => null)) as { duration?: unknown };
      return typeof rows?.duration === 'number' ? rows.duration : null;
    },
    onChanged: (projectPath, view) => host.emit('podcast:versionsChanged', { projectPath, view }),
    trashName: `the ${platformWords(process.platform).trashName}`,
    formats: () => readdir(join(host.paths.resources, 'skills/vantora-studio/formats')),
  });
});
