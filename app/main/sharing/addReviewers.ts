/*
 * Adds to an agent's request what the reviewers' comments behind it point at, and the revisions
 * needed to report them as settled later. The review project and the film page are read together,
 * and a project without a review page adds nothing.
 */
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { mergeCommentTargets } from '@vantora/sharing/feed/commentTargets.ts';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import type { Host } from '../host.ts';
import { feedsOf } from './feedService.ts';

type Request = RequestDetails & { projectPath: Folder; target?: RequestTarget | null };
type Reviewed = NonNullable<EditRow['review']>;

/** What a request gets of the reviewers' comments that it answers. */
export async function addReviewers(host: Host, request: Request, rows: Reviewed[]): Promise<Partial<Request>> {
  const { projectPath } = request;
  const feeds = feedsOf(host);
  const [projectId, page] = await Promise.all([
    feeds.projectFor(projectPath),
    readInside(projectPath, FILM_PAGE).catch(() => ''),
  ]);
  if (projectId === null) return {};
  // Both revisions must be above 0: a row with revision 3 and no `statusRevision` stays out of the
  // completion, though its id still counts for the targets below.
  const held = rows.flatMap(({ commentId, revision = 0, statusRevision = 0 }) =>
    revision > 0 && statusRevision > 0 ? [[commentId, { revision, statusRevision }] as const] : [],
  );
  // An unreadable page arrives here as empty text. Where no facts come of it, the targets are left
  // out and the completion is still returned.
  const film = compositionFactsOf(String(page));
  const ids = rows.map(({ commentId }) => commentId);
  return {
    ...(film && mergeCommentTargets(await feeds.read(projectPath), film, ids, request)),
    reviewCompletion: request.reviewCompletion ?? { projectId, comments: Object.fromEntries(held) },
  };
}
