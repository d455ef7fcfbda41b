/*
 * Maps what the app does with reviews to the paths, queries, headers and bodies of the review
 * service. The methods share one call function built from the account access, and the grant
 * methods are spread in with that same function. Where a schema from `wire.ts` is applied, the
 * caller gets checked data; other methods hand on the raw answer as unknown, or nothing. Besides
 * what the grant calls remember, no state is kept between calls.
 */
import type { ReadAccess } from '@vantora/account/access.ts';
import type { AccessMode } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { createGrantCalls } from './grantCalls.ts';
import { createReviewCall } from './reviewRequest.ts';
import * as wire from './wire.ts';

const projects = '/v1/vantora/review-projects';
const reviews = '/v1/vantora/reviews';
/**
 * Ids and tokens become single path segments: `a/b` turns into `a%2Fb` and cannot reach another
 * path.
 */
const word = encodeURIComponent;

/** The same id is one registration, however often it is sent. */
export interface Registration {
  studio_project_id: string;
  title: string;
  client_operation_id: string;
}

export interface VersionSnapshot {
  composition_id: string;
  snapshot_id: string;
}

export interface ExportOrder {
  client_operation_id: string;
  title_snapshot: string;
  coordinate_width: number;
  coordinate_height: number;
  duration_seconds: number;
  /**
   * The type admits only an object without settings.
   */
  render_settings: Record<string, never>;
  source_revision_id: null;
  source_fingerprint: string | null;
  local_upload: { size_bytes: number; checksum_sha256: string; content_type: 'video/mp4' };
  snapshot?: VersionSnapshot;
  from_review?: { since: string; until: string };
}

/**
 * The revisions are those the caller last saw. `completions.ts` takes them from the job and counts
 * a 409 as a comment that somebody else has touched.
 */
export interface StatusDecision {
  action: 'resolve' | 'dismiss' | 'reopen';
  expected_status_revision: number;
  expected_revision?: number;
}

interface Reply {
  client_operation_id: string;
  body: string;
  attachment_ids: string[];
}

/** The maker's review service. Each request goes out once; failures are `ReviewFailed`. */
export function createReviewClient(access: ReadAccess) {
  const call = createReviewCall(access);
  const pathOf = (projectId: string) => `${projects}/${word(projectId)}`;
  // Project `p` and video `v` give `/v1/vantora/review-projects/p/exports/v`; completing and
  // asking for a review append to it.
  const exportPath = (projectId: string, videoId: string) => `${pathOf(projectId)}/exports/${word(videoId)}`;
  const versionPath = (token: string, versionId: string) => `${reviews}/${word(token)}/versions/${word(versionId)}`;

  return {
    ...createGrantCalls({ access, call, pathOf }),

    access: async () => wire.reviewAccess.parse(await call('GET', '/v1/vantora/review-access')),
    spaces: async () => wire.space.array().parse(await call('GET', '/v1/vantora/review-spaces')),
    // Not checked against a schema: the caller gets unknown, or null where the answer has no data.
    sharedWithMe: () => call('GET', '/v1/vantora/shared-with-me'),

    // Projects
    project: async (id: string) => wire.project.parse(await call('GET', pathOf(id))),
    // Reads a single page. The caller passes the `next_cursor` of one page to get the next; an
    // empty cursor counts as none and starts from the beginning.
    async listProjects(spaceId: string, cursor?: string) {
      const query = cursor ? `?${new URLSearchParams({ cursor })}` : '';
      const headers = { 'x-space-id': spaceId };
      return wire.projectPage.parse(await call('GET', projects + query, undefined, { headers }));
    },
    /** The review that shows a composition of the workspace. */
    async reviewOf(spaceId: string, compositionId: string) {
      const path = `${projects}?${new URLSearchParams({ composition_id: compositionId })}`;
      const page = wire.projectPage.parse(await call('GET', path, undefined, { headers: { 'x-space-id': spaceId } }));
      // Undefined when no review shows the composition. Only the first item of the first page
      // counts.
      return page.items[0];
    },
    async register(body: Registration, spaceId: string | null) {
      // Without a space the header is left out altogether, rather than sent empty.
      const options = spaceId === null ? {} : { headers: { 'x-space-id': spaceId } };
      return wire.registered.parse(await call('POST', projects, body, options));
    },
    updateTitle: (id: string, change: { title: string }) => call('PATCH', pathOf(id), change),
    async removeProject(id: string): Promise<void> {
      await call('DELETE', pathOf(id));
    },
    // The answer is dropped, so the caller learns only that the call did not fail.
    async bindComposition(id: string, compositionId: string): Promise<void> {
      await call('PUT', `${pathOf(id)}/composition`, { composition_id: compositionId });
    },
    /** Fails when the synced storyboard cannot be shown. */
    async checkStoryboard(id: string): Promise<void> {
      // This path lies under `projects`, not `review-projects`, and `decorated` sends it on
      // without extra query parameters.
      await call('GET', `/v1/vantora/projects/${word(id)}/storyboard`);
    },

    // The link
    async open(id: string, accessMode: AccessMode) {
      return wire.project.parse(await call('POST', `${pathOf(id)}/open`, { access_mode: accessMode }));
    },
    share: async (id: string) => wire.shareSettings.parse(await call('GET', `${pathOf(id)}/share`)),
    // Takes the full settings, with the revision last read as `expected_revision`: after reading
    // revision 7, send 7. The answer brings the revision to use for the next change.
    updateShare: async (id: string, body: Omit<wire.ShareSettings, 'revision'> & { expected_revision: number }) =>
      wire.shareSettings.parse(await call('PUT', `${pathOf(id)}/share`, body)),
    async linkOff(id: string): Promise<void> {
      await call('DELETE', `${pathOf(id)}/link`);
    },

    // Versions
    createExport: async (id: string, body: ExportOrder) =>
      wire.exported.parse(await call('POST', `${pathOf(id)}/exports`, body)),
    readExport: async (id: string, videoId: string) => wire.exported.parse(await call('GET', exportPath(id, videoId))),
    // Sends no body; the answer has the same shape as `readExport`, so its status can be handled
    // alike.
    completeExport: async (id: string, videoId: string) =>
      wire.exported.parse(await call('POST', `${exportPath(id, videoId)}/complete`)),
    /** Asks for another look at a film that was turned down. */
    askReview: (id: string, videoId: string) => call('POST', `${exportPath(id, videoId)}/review-request`),
    // Needs the version's id, not the video's. An export answer carries both, as `version_id` and
    // `video_id`.
    async attachSnapshot(id: string, versionId: string, snapshot: VersionSnapshot): Promise<void> {
      await call('PUT', `${pathOf(id)}/versions/${word(versionId)}/snapshot`, snapshot);
    },

    // What reviewers say
    feedback: async (id: string, query: Record<string, string>) =>
      wire.feedbackPage.parse(await call('GET', `${pathOf(id)}/feedback?${new URLSearchParams(query)}`)),
    // Gives null when the call succeeded but its answer had no readable status revision. A refusal
    // still throws.
    setStatus: async (id: string, commentId: string, body: StatusDecision) =>
      wire.decided.parse(await call('POST', `${pathOf(id)}/feedback/${word(commentId)}/status`, body)),
    async reply(id: string, commentId: string, body: Reply): Promise<void> {
      await call('POST', `${pathOf(id)}/feedback/${word(commentId)}/replies`, body);
    },

    // Somebody else's share, by the token of its link
    openSummary: (token: string, versionId: string | null) => {
      // Without a version the parameter is left out. The token is part of the path, so this call
      // and the others by token give a label.
      const query = versionId === null ? '' : `?${new URLSearchParams({ version_id: versionId })}`;
      return call('GET', `${reviews}/${word(token)}/open${query}`, undefined, { label: 'reviews/…/open' });
    },
    versionFiles: (token: string, versionId: string) =>
      call('GET', `${versionPath(token, versionId)}/files`, undefined, { label: 'reviews/…/files' }),
    // Shares its path with `versionFiles` and differs by method and body. A null continuation
    // token is sent as null, not left out.
    fileUrls: (token: string, versionId: string, continuationToken: string | null, sha256s: string[]) => {
      const body = { continuation_token: continuationToken, sha256s };
      return call('POST', `${versionPath(token, versionId)}/files`, body, { label: 'reviews/…/files' });
    },
    // A missing handoff likewise goes out as an explicit null.
    async logCopy(token: string, versionId: string, handoffId: string | null): Promise<void> {
      const body = { handoff_id: handoffId };
      await call('POST', `${versionPath(token, versionId)}/copies`, body, { label: 'reviews/…/copies' });
    },
  };
}

/**
 * Derived from the factory, so a changed method here reaches users such as `completions.ts`, which
 * picks `setStatus` from it.
 */
export type ReviewClient = ReturnType<typeof createReviewClient>;
