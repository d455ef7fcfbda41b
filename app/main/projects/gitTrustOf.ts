/*
 * Joins git trust to the app's own services, looking each up through the host at the moment a
 * question is asked.
 */
import { createGitTrust } from '@vantora/projects/git/gitTrust.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';
import { projectsOf } from './projectService.ts';

/** Whether agents may run git in a folder. */
export const gitTrustOf = oncePerApp((host: Parameters<typeof projectsOf>[0]) =>
  createGitTrust({
    isReceived: (project, path) => studioOf(host).received.isReceived(project, path),
    // A project missing from the recent ones gives undefined here, and so does not count as own.
    isOwn: async (project) => (await projectsOf(host).recents.find(project))?.made === true,
    log: host.log,
  }),
);
