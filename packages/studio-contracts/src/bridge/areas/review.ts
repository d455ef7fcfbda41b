import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const reviewBridge = {
  'review:addVersion': call<(project: Folder) => unknown>(),
  'review:createGrant': call<
    (
      project: Folder,
      details: { client_operation_id: string; email: unknown; role: unknown; expected_revision: unknown },
      reviewProjectId: string,
    ) => unknown
  >({ tab: true }),
  'review:destination': call<(project: Folder) => unknown>({ tab: true }),
  'review:enabled': call<() => boolean>({ tab: true }),
  'review:filesState': call<(project: Folder) => { at: 'off'; workspace?: unknown }>({ tab: true }),
  'review:grants': call<(project: Folder, reviewProjectId: string) => { items: unknown }>({ tab: true }),
  'review:issue': call<(project: Folder) => { reason: string } | null>({ tab: true }),
  'review:linkOff': call<(project: Folder) => unknown>({ tab: true }),
  'review:linkStates': call<(list: string[]) => { id: { state: unknown; access?: unknown } }>({ tab: true }),
  'review:listProjects': call<
    (workspaceId: string, cursor?: unknown) => { items: unknown; review_entitlements: unknown; paging: unknown }
  >({ tab: true }),
  'review:localProjects': call<() => { reviewProjectId: unknown }>({ tab: true }),
  'review:managementSpaces': call<() => unknown>({ tab: true }),
  'review:progress': event<unknown>({ tab: true }),
  'review:openProjectPage': call<(reviewProjectId: string) => void>({ tab: true }),
  'review:openShared': call<(card: string) => void>({ tab: true }),
  'review:refusal': call<(project: Folder) => { owner: unknown } | null>({ tab: true }),
  'review:removeProject': call<(reviewProjectId: string, project?: Folder) => void>(),
  'review:requestReview': call<(project: Folder) => unknown>({ tab: true }),
  'review:revokeGrant': call<(project: Folder, grantId: string, reviewProjectId: string) => void>({ tab: true }),
  'review:setAccess': call<(project: Folder, details: Record<string, unknown>) => unknown>({ tab: true }),
  'review:share': call<(project: Folder, workspaceId?: string, audience?: string) => unknown>(),
  'review:sharedWithMe': call<() => unknown>({ tab: true }),
  'review:shareFiles': call<() => boolean>({ tab: true }),
  'review:shareHere': call<(project: Folder, value?: unknown) => unknown>(),
  'review:spaces': call<() => unknown>({ tab: true }),
  'review:status': call<(project: Folder) => unknown>({ tab: true }),
  'review:storyboardReady': call<(project: Folder) => unknown>({ tab: true }),
  'review:updateGrant': call<
    (
      project: Folder,
      grantId: string,
      details: { role: unknown; expected_revision: unknown },
      reviewProjectId: string,
    ) => unknown
  >({ tab: true }),
};
