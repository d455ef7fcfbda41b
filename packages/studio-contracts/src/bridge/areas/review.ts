/*
 * Types the messages by which a project is shared for review, people are given access to it, and
 * shared projects are listed and managed. Calls on one project name it by its local folder, and
 * those on grants take the review project's id beside it, so a caller needs both. Calls that
 * change the sharing, such as `review:share`, `review:addVersion` and `review:linkOff`, answer a
 * `ReviewStatus`, the type that `review:status` reads, but without its null. A page can therefore
 * take over the answer as its state, while `review:progress` comes as an event between call and
 * answer.
 */
import type {
  AccessMode,
  FilesState,
  GrantAnswer,
  GrantOperation,
  LinkState,
  ManagedProject,
  ReviewDestination,
  ReviewEntitlements,
  ReviewGrant,
  ReviewProgress,
  ReviewRole,
  ReviewSpace,
  ReviewStatus,
  SharedCard,
  SharedList,
  VersionFiles,
} from '../../sharing/reviewRecords.ts';
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

/**
 * Null is an ordinary answer of `review:status`, `review:issue`, `review:refusal` and
 * `review:destination`, so callers have to handle it. `review:listProjects` answers in pages: the
 * first call leaves `cursor` out, a later one passes the `paging.next` it was given, and without
 * `next` there is nothing to pass on. `review:updateGrant` needs the revision that the caller last
 * saw, but `review:revokeGrant` takes none. `review:viewAsGuest` is the one entry here without
 * `tab: true`.
 */
export const reviewBridge = {
  'review:enabled': call<() => boolean>({ tab: true }),
  'review:status': call<(project: Folder) => ReviewStatus | null>({ tab: true }),
  'review:progress': event<ReviewProgress>({ tab: true }),
  'review:issue': call<(project: Folder) => { reason: string; [detail: string]: unknown } | null>({ tab: true }),
  'review:refusal': call<(project: Folder) => { owner: string | null } | null>({ tab: true }),

  // Sharing. The person is asked in an app window before anything is uploaded, also when a tab wants it.
  'review:spaces': call<() => ReviewSpace[]>({ tab: true }),
  'review:destination': call<(project: Folder) => ReviewDestination | null>({ tab: true }),
  'review:share': call<(project: Folder, workspaceId?: string, audience?: AccessMode) => ReviewStatus>({ tab: true }),
  'review:shareHere': call<(project: Folder, audience?: AccessMode) => ReviewStatus>({ tab: true }),
  'review:addVersion': call<(project: Folder, files?: VersionFiles) => ReviewStatus>({ tab: true }),
  'review:requestReview': call<(project: Folder) => ReviewStatus>({ tab: true }),
  'review:setAccess': call<(project: Folder, change: { access: AccessMode } | { role: ReviewRole }) => ReviewStatus>({
    tab: true,
  }),
  'review:linkOff': call<(project: Folder) => ReviewStatus>({ tab: true }),
  'review:storyboardReady': call<(project: Folder) => boolean>({ tab: true }),
  'review:shareFiles': call<() => boolean>({ tab: true }),
  'review:filesState': call<(project: Folder) => FilesState>({ tab: true }),
  /** Shows the page in a window of its own, as somebody sees it who is not signed in. */
  'review:viewAsGuest': call<(project: Folder) => void>(),

  // People
  'review:grants': call<(project: Folder, reviewProjectId: string) => { items: ReviewGrant[] }>({ tab: true }),
  'review:createGrant': call<(project: Folder, grant: GrantOperation, reviewProjectId: string) => GrantAnswer>({
    tab: true,
  }),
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
    ) => { items: ManagedProject[]; review_entitlements: ReviewEntitlements | null; paging: { next?: string } }
  >({ tab: true }),
  'review:localProjects': call<() => Record<string, Folder>>({ tab: true }),
  'review:linkStates': call<(reviewProjectIds: string[]) => Record<string, LinkState>>({ tab: true }),
  'review:openProjectPage': call<(reviewProjectId: string) => void>({ tab: true }),
  /** `asksBeforeRemoving` tells whether the app asks the person itself. */
  'review:removeProject': call<(reviewProjectId: string, project?: Folder) => void>({ tab: true }),
  'review:sharedWithMe': call<() => SharedList>({ tab: true }),
  'review:openShared': call<(card: SharedCard) => void>({ tab: true }),
};
