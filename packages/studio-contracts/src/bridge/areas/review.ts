import type {
  AccessMode,
  ReviewDestination,
  ReviewEntitlements,
  ReviewGrant,
  ReviewRole,
  ReviewSpace,
  ReviewStatus,
  SharedCard,
} from '../../sharing/reviewRecords.ts';
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const reviewBridge = {
  'review:enabled': call<() => boolean>({ tab: true }),
  'review:status': call<(project: Folder) => ReviewStatus | null>({ tab: true }),
  'review:progress': event<{ projectPath: Folder; exporting: boolean; thumbnail?: string }>({ tab: true }),
  'review:issue': call<(project: Folder) => { reason: string; [detail: string]: unknown } | null>({ tab: true }),
  'review:refusal': call<(project: Folder) => { owner: string | null } | null>({ tab: true }),

  // Sharing
  'review:spaces': call<() => ReviewSpace[]>({ tab: true }),
  'review:destination': call<(project: Folder) => ReviewDestination | null>({ tab: true }),
  'review:share': call<(project: Folder, workspaceId: string | undefined, audience: AccessMode) => ReviewStatus>(),
  'review:shareHere': call<(project: Folder, audience?: AccessMode) => ReviewStatus>(),
  'review:addVersion': call<(project: Folder) => ReviewStatus>(),
  'review:requestReview': call<(project: Folder) => ReviewStatus>({ tab: true }),
  'review:setAccess': call<(project: Folder, change: { access: AccessMode } | { role: ReviewRole }) => ReviewStatus>({
    tab: true,
  }),
  'review:linkOff': call<(project: Folder) => ReviewStatus>({ tab: true }),
  'review:storyboardReady': call<(project: Folder) => boolean>({ tab: true }),
  'review:shareFiles': call<() => boolean>({ tab: true }),
  'review:filesState': call<
    (project: Folder) => {
      at: 'off' | 'included' | 'other_workspace' | 'changed' | 'not_synced';
      workspace?: string;
    }
  >({ tab: true }),

  // People
  'review:grants': call<(project: Folder, reviewProjectId: string) => { items: ReviewGrant[] }>({ tab: true }),
  'review:createGrant': call<
    (
      project: Folder,
      grant: { client_operation_id: string; email: string; role: ReviewRole; expected_revision: number },
      reviewProjectId: string,
    ) => ReviewGrant
  >({ tab: true }),
  'review:updateGrant': call<
    (
      project: Folder,
      grantId: string,
      change: { role: ReviewRole; expected_revision: number },
      reviewProjectId: string,
    ) => ReviewGrant
  >({ tab: true }),
  'review:revokeGrant': call<(project: Folder, grantId: string, reviewProjectId: string) => void>({ tab: true }),

  // All shared projects
  'review:managementSpaces': call<() => Omit<ReviewSpace, 'lastUsedAt' | 'canCreate'>[]>({ tab: true }),
  'review:listProjects': call<
    (
      workspaceId: string,
      cursor?: string,
    ) => { items: SharedCard[]; review_entitlements: ReviewEntitlements | null; paging: { next?: string } }
  >({ tab: true }),
  'review:localProjects': call<() => Record<string, Folder>>({ tab: true }),
  'review:linkStates': call<(reviewProjectIds: string[]) => Record<string, { state: string; access?: AccessMode }>>({
    tab: true,
  }),
  'review:openProjectPage': call<(reviewProjectId: string) => void>({ tab: true }),
  'review:removeProject': call<(reviewProjectId: string, project?: Folder) => void>(),
  'review:sharedWithMe': call<() => SharedCard[]>({ tab: true }),
  'review:openShared': call<(card: SharedCard) => void>({ tab: true }),
};
