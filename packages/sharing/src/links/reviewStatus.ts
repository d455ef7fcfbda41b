import type { ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { ReviewProject } from '../client/wire.ts';

/** What the service tells of a review project, for the pages. */
export function statusOf(project: ReviewProject): Omit<ReviewStatus, 'version'> {
  const { access_mode, default_role } = project.share;
  const isDown = project.sharing_state === 'taken_down';
  return {
    projectId: project.project_id,
    url: isDown ? null : (project.review_url ?? null),
    access: access_mode,
    role: default_role,
    space: project.space,
    entitlements: project.review_entitlements,
    ...(project.sharing_state === 'paused' && { held: true }),
    ...(isDown && { takedown: project.takedown_url ? { url: project.takedown_url } : {} }),
    ...(project.composition_id && { storyboard: true }),
  };
}

/** Of a page that nobody has opened yet. The service has nothing to say of it. */
export const unopenedStatus = (projectId: string): ReviewStatus => ({
  ...{ projectId, url: null, unopened: true },
  ...{ access: 'private', role: 'viewer', space: null, entitlements: null },
});
