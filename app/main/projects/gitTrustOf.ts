import { createGitTrust } from '@vantora/projects/git/gitTrust.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import { projectsOf } from './projectService.ts';

const trusts = new WeakMap<Host['paths'], ReturnType<typeof createGitTrust>>();

/** Whether agents may run git in a folder; one for each copy of the app. */
export function gitTrustOf(host: Parameters<typeof projectsOf>[0]) {
  const trust =
    trusts.get(host.paths) ??
    createGitTrust({
      isReceived: (project, path) => studioOf(host).received.isReceived(project, path),
      isOwn: async (project) => (await projectsOf(host).recents.find(project))?.made === true,
      log: host.log,
    });
  trusts.set(host.paths, trust);
  return trust;
}
