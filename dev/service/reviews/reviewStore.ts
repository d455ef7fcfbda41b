/*
 * Keeps the review projects in one list in memory and makes their versions and notes. Requests
 * find a project by id or by link token, and the other functions then change that same object in
 * place, so a change is seen by whoever holds it. Refusals are thrown as HTTP errors whose body
 * carries a reason. A removed project stays in the list, but neither lookup hands it out.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { HTTPException } from 'hono/http-exception';
import type { Account } from '../accounts.ts';
import { secret } from '../accounts.ts';
import type { Access, Note, ReviewProject, Version, VersionOrder } from './reviewRecords.ts';

/**
 * Only makes the error; the caller has to throw it. The review page knows a refusal by the
 * "reason" inside "data", so no page state may have a field of that name.
 */
export function refuse(status: 400 | 401 | 403 | 404 | 409 | 410 | 422, reason: string, details: object = {}) {
  const body = { data: { reason, ...details } };
  return new HTTPException(status, { res: Response.json(body, { status }) });
}

interface Registration {
  studio_project_id: string;
  title: string;
  client_operation_id: string;
}

/** All that is out for review. Forgotten with the program. */
export function createReviewStore() {
  let projects: ReviewProject[] = [];
  /** What becomes of the next film that arrives. */
  let verdict: 'pass' | 'reject' | 'hold' = 'pass';

  // An id that was never there gives 404, a removed project 410, so a caller can tell the two
  // apart.
  const find = (id: string) => {
    const project = projects.find(({ project_id }) => project_id === id);
    if (!project) throw refuse(404, 'not_found');
    if (project.removed) throw refuse(410, 'review_project_removed');
    return project;
  };

  return {
    list: () => projects,
    find,
    /** For who may manage it: those of its workspace, and its owner. */
    managed(id: string, account: Account): ReviewProject {
      const project = find(id);
      // The owner passes even without being a member of the workspace.
      if (project.owner.id !== account.id && !isMember(account, project.spaceId))
        throw refuse(403, `other_account:${project.owner.email}`);
      return project;
    },
    /** Whether somebody was invited to work on the project that a review shows. */
    mayEdit: (id: string, { email }: Account, compositionId: string) =>
      projects.some(
        ({ grants, project_id, removed, versions }) =>
          project_id === id &&
          !removed &&
          grants.some((one) => one.email === email && one.role === 'editor' && !one.revoked_at) &&
          versions.some(({ order }) => order.snapshot?.composition_id === compositionId),
      ),
    // Gives undefined instead of throwing, which admit in visitors.ts turns into "link_off".
    // Projects without a link have null here, which equals no token.
    byToken: (token: string) => projects.find((project) => project.token === token && !project.removed),
    register(account: Account, spaceId: string, { studio_project_id, title }: Registration) {
      if (!isMember(account, spaceId)) throw refuse(403, 'space_forbidden');
      // A project is known by its studio id and its workspace together, so the same studio project
      // in two workspaces gets two reviews. Removed ones do not count: registering again after a
      // removal makes a new project.
      const known = projects.find(
        (one) => one.studio_project_id === studio_project_id && one.spaceId === spaceId && !one.removed,
      );
      if (known && known.owner.id !== account.id) throw refuse(409, 'project_bound_to_other_owner');
      if (known) return { project_id: known.project_id, created: false };
      const project = createProject(account, spaceId, { studio_project_id, title });
      projects.push(project);
      return { project_id: project.project_id, created: true };
    },
    setVerdict: (wanted: typeof verdict) => void (verdict = wanted),
    // A verdict serves for one film: after "reject" is taken, the next call gives "pass" again.
    takeVerdict() {
      const taken = verdict;
      verdict = 'pass';
      return taken;
    },
    clear() {
      projects = [];
      verdict = 'pass';
    },
  };
}

const isMember = (account: Account, spaceId: string) => account.spaces.some(({ space_id }) => space_id === spaceId);

/**
 * A new project is closed to everybody else: private, not opened, and without a token that a link
 * could carry.
 */
function createProject(
  owner: Account,
  spaceId: string,
  names: Pick<ReviewProject, 'studio_project_id' | 'title'>,
): ReviewProject {
  return {
    ...names,
    project_id: randomUUID(),
    owner,
    spaceId,
    createdAt: new Date().toISOString(),
    token: null,
    settings: { access_mode: 'private', default_role: 'commenter', comments_enabled: true, revision: 1 },
    ...{ opened: false, removed: false, held: false, takenDown: false },
    compositionId: null,
    ...{ versions: [], grants: [], notes: [], changes: 0, visits: 0 },
  };
}

/** What a workspace may do: people who work alone have no team to share with. */
export function entitlementsOf(account: Account, spaceId: string) {
  const space = account.spaces.find(({ space_id }) => space_id === spaceId);
  // A workspace that the account does not belong to is treated like that of somebody who works
  // alone.
  const modes: Access[] = space?.kind === 'team' ? ['team', 'invite'] : ['invite'];
  return { workspace_id: spaceId, allowed_collaborative_access_modes: modes, can_offer_edit: true };
}

export function createVersion(project: ReviewProject, order: VersionOrder): Version {
  // Numbers follow the length of the list, so the third version gets 3. They stay unique only as
  // long as versions are not taken out of it.
  const version: Version = {
    video_id: randomUUID(),
    version_id: randomUUID(),
    number: project.versions.length + 1,
    operationId: order.client_operation_id,
    order,
    exportedAt: new Date().toISOString(),
    status: 'upload_pending',
    ...{ screening: null, failure: null, moderation: null },
    ...{ grant: secret(), watch: secret() },
  };
  project.versions.push(version);
  return version;
}

/**
 * Versions are in the order they were made. While version 3 is still processing, version 2 stays
 * the latest ready one; with none ready this is undefined.
 */
export const latestReady = ({ versions }: ReviewProject) => versions.findLast(({ status }) => status === 'ready');

type NewNote = Pick<
  Note,
  'operationId' | 'parentId' | 'body' | 'anchor' | 'version' | 'authorId' | 'authorName' | 'authorRole'
>;

/** The same operation is one note, however often it comes in. */
export function addNote(project: ReviewProject, given: NewNote): Note {
  // The author counts too, so two people may send the same operation id. A repeat gets the first
  // note back unchanged, even if its text differs.
  const known = project.notes.find(
    ({ authorId, operationId }) => operationId === given.operationId && authorId === given.authorId,
  );
  if (known) return known;
  const note: Note = {
    ...given,
    id: randomUUID(),
    status: 'open',
    ...{ resolution: null, decidedBy: null, deletedAt: null },
    ...{ revision: 1, statusRevision: 1 },
    createdAt: new Date().toISOString(),
    analyticsRef: randomBytes(16).toString('hex'),
    change: ++project.changes,
  };
  project.notes.push(note);
  return note;
}

/**
 * The counter comes last, so it wins over a "change" in what is given: with 4 changes so far, the
 * note gets 5. Revisions are not raised here; the caller passes them along.
 */
export function changeNote(project: ReviewProject, note: Note, change: Partial<Note>): void {
  Object.assign(note, change, { change: ++project.changes });
}
