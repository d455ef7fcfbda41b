/*
 * Manages review projects for signed-in accounts: registering, listing, renaming and removing
 * them, tying them to a composition, opening and closing their link, and granting access by email.
 * Routes for a single project find it through `reviews.managed` with the caller's account, change
 * the record in place and mostly answer with `told`, the project as a client sees it. Share
 * settings and grants carry a revision that a client sends back, so a change based on an outdated
 * reading is refused with 409. Two routes under `/dev` show and alter the records directly.
 */
import { randomUUID } from 'node:crypto';
import type { Context } from 'hono';
import { z } from 'zod';
import type { House } from '../house.ts';
import type { Grant, ReviewProject } from '../reviews/reviewRecords.ts';
import { entitlementsOf, latestReady, refuse } from '../reviews/reviewStore.ts';

const pageSize = 20;
const access = z.enum(['private', 'public', 'team', 'invite']);
const role = z.enum(['viewer', 'commenter', 'editor']);
const registration = z.object({
  studio_project_id: z.string().min(1),
  title: z.string().max(255),
  client_operation_id: z.string().min(1),
});
const settings = z.object({
  access_mode: access,
  default_role: role,
  comments_enabled: z.boolean(),
  expected_revision: z.number(),
});
/**
 * Emails are kept in lower case, so the lookup by email finds a grant however it was typed. A null
 * `expected_revision` means that the client knows of no grant for that email.
 */
const newGrant = z.object({
  client_operation_id: z.string().min(1),
  email: z.email().transform((email) => email.toLowerCase()),
  role,
  expected_revision: z.number().nullable(),
});
/** What a test does to a project as the service's own people would. */
const change = z.object({
  project_id: z.string(),
  held: z.boolean().optional(),
  takenDown: z.boolean().optional(),
  removed: z.boolean().optional(),
});

export const projectsPath = '/v1/vantora/review-projects';

/** Projects that are out for review, their links and who may open them. `GET /dev/reviews` tells all of them. */
export function install(house: House): void {
  const { account, app, reviews } = house;
  const asked = (context: Context) => reviews.managed(context.req.param('id')!, account(context));
  // Grants by project and client operation, kept in memory as long as the service runs. The values
  // are the grant records themselves, so a repeated request is answered with the grant's present
  // state.
  const operations = new Map<string, Grant>();

  // `review_url` needs a token and is null after a takedown, while the address by project id is
  // always given. The space's name comes from the caller's spaces, or from the owner when the
  // caller is not in that space.
  function told(project: ReviewProject, context: Context) {
    const { origin } = new URL(context.req.url);
    const ready = latestReady(project);
    const space = account(context).spaces.find(({ space_id }) => space_id === project.spaceId);
    return {
      ...{ project_id: project.project_id, studio_project_id: project.studio_project_id, title: project.title },
      created_at: project.createdAt,
      space: { id: project.spaceId, name: space?.name ?? project.owner.space.name },
      review_url: project.token && !project.takenDown ? `${origin}/r/${project.token}` : null,
      authenticated_review_url: `${origin}/r/of-${project.project_id}`,
      takedown_url: project.takenDown ? `${origin}/r/of-${project.project_id}` : null,
      sharing_state: stateOf(project),
      share: project.settings,
      composition_id: project.compositionId,
      review_entitlements: entitlementsOf(project.owner, project.spaceId),
      latest_ready_version_id: ready?.version_id ?? null,
      latest_ready_thumbnail: ready && {
        version_id: ready.version_id,
        expires_at: new Date(Date.now() + 3_600_000).toISOString(),
        url: `${origin}/r/films/${ready.watch}.jpg`,
      },
    };
  }

  app.get('/v1/vantora/review-access', (context) => {
    // The result is not used; the call is there so that an account is asked for before the answer.
    account(context);
    return context.json({ data: { review: true, project_files: true } });
  });
  app.get('/v1/vantora/review-spaces', (context) => {
    const person = account(context);
    const spaces = person.spaces.map(({ name, space_id }) => ({
      ...{ space_id, name, can_create_review: true, last_used_at: null },
      review_entitlements: entitlementsOf(person, space_id),
    }));
    return context.json({ data: spaces });
  });

  app.post(projectsPath, async (context) => {
    const person = account(context);
    const body = registration.parse(await context.req.json());
    const spaceId = context.req.header('x-space-id') ?? person.space.space_id;
    return context.json({ data: reviews.register(person, spaceId, body) });
  });
  app.get(projectsPath, (context) => {
    const person = account(context);
    const spaceId = context.req.header('x-space-id') ?? person.space.space_id;
    // The space may come from a header, so membership is checked before its projects are listed.
    if (!person.spaces.some(({ space_id }) => space_id === spaceId)) throw refuse(403, 'space_forbidden');
    const composition = context.req.query('composition_id');
    // A project belongs to a composition if it is tied to it now or if one of its versions was
    // made from a snapshot of it.
    const shows = ({ compositionId, versions }: ReviewProject) =>
      [compositionId, ...versions.map(({ order }) => order.snapshot?.composition_id)].includes(composition);
    // Projects that were registered but never opened stay out of the list, as do removed ones.
    const all = reviews
      .list()
      .filter((one) => one.spaceId === spaceId && one.opened && !one.removed && (!composition || shows(one)));
    // The cursor is an offset into the reversed list. With 45 projects the pages start at 0, 20
    // and 40, and `next_cursor` is '20', '40' and then null. A project added between two calls
    // shifts the later pages by one.
    const from = Number(context.req.query('cursor') ?? 0);
    const to = from + pageSize;
    return context.json({
      data: {
        items: all
          .toReversed()
          .slice(from, to)
          .map((one) => told(one, context)),
        review_entitlements: entitlementsOf(person, spaceId),
        next_cursor: to < all.length ? String(to) : null,
      },
    });
  });
  app.get(`${projectsPath}/:id`, (context) => context.json({ data: told(asked(context), context) }));
  app.patch(`${projectsPath}/:id`, async (context) => {
    const project = asked(context);
    // An empty title is refused here, though registration accepts one.
    project.title = z.object({ title: z.string().min(1).max(255) }).parse(await context.req.json()).title;
    return context.json({ data: told(project, context) });
  });
  app.delete(`${projectsPath}/:id`, (context) => {
    // Only a mark: the record stays in the store, and the list above filters it out.
    asked(context).removed = true;
    return context.json({ data: null });
  });

  app.put(`${projectsPath}/:id/composition`, async (context) => {
    const project = asked(context);
    const { composition_id: id } = z.object({ composition_id: z.string() }).parse(await context.req.json());
    const composition = house.cloud.compositions.find((one) => one.id === id && !one.removed);
    // An unknown or removed composition gives undefined here, which differs from the space id too,
    // so one check covers these cases and a composition of another space.
    if (composition?.space !== project.spaceId) throw refuse(409, 'storyboard_workspace_mismatch');
    project.compositionId = id;
    return context.json({ data: null });
  });
  app.get('/v1/vantora/projects/:id/storyboard', (context) => {
    const { compositionId } = asked(context);
    const composition = house.cloud.compositions.find(({ id }) => id === compositionId);
    // No composition tied, one that is not found and one without a latest snapshot all give this
    // 404.
    if (!composition?.latest) throw refuse(404, 'no_storyboard');
    return context.json({ data: { snapshot_id: composition.latest.id } });
  });

  // The link
  app.post(`${projectsPath}/:id/open`, async (context) => {
    const project = asked(context);
    const { access_mode } = z.object({ access_mode: access }).parse(await context.req.json());
    // Comes before any change, so a refused mode leaves the project as it was.
    allow(project, access_mode);
    // The mode asked for is only applied together with a new token. Opening a project that has a
    // link keeps both its link and its settings. After the link was deleted, a different token is
    // made, so the old address does not come back.
    if (!project.token) {
      project.token = randomUUID().replaceAll('-', '');
      setShare(project, { access_mode });
    }
    project.opened = true;
    return context.json({ data: told(project, context) });
  });
  app.delete(`${projectsPath}/:id/link`, (context) => {
    const project = asked(context);
    // Settings and `opened` stay as they are, so `stateOf` says 'off' and not 'registered', unless
    // the project is taken down. The address by project id does not depend on the token.
    project.token = null;
    return context.json({ data: told(project, context) });
  });
  app.get(`${projectsPath}/:id/share`, (context) => context.json({ data: asked(context).settings }));
  app.put(`${projectsPath}/:id/share`, async (context) => {
    const project = asked(context);
    const { expected_revision, ...wanted } = settings.parse(await context.req.json());
    // Of two clients that both read revision 3, the first to write makes it 4 and the second is
    // refused. All checks come before `setShare`, so a refusal changes nothing.
    if (expected_revision !== project.settings.revision) throw refuse(409, 'revision_conflict');
    if (wanted.default_role === 'editor' && wanted.access_mode !== 'team') throw refuse(422, 'editor_needs_team');
    allow(project, wanted.access_mode);
    setShare(project, wanted);
    return context.json({ data: project.settings });
  });

  // People
  app.get(`${projectsPath}/:id/access-grants`, (context) => {
    // Revoked grants are still listed; `revoked_at` tells them apart.
    const { grants } = asked(context);
    const from = Number(context.req.query('cursor') ?? 0);
    const to = from + pageSize;
    const items = grants.slice(from, to).map((grant) => ({ ...grant, can_revoke: true }));
    return context.json({ data: { items, next_cursor: to < grants.length ? String(to) : null } });
  });
  app.post(`${projectsPath}/:id/access-grants`, async (context) => {
    const project = asked(context);
    const { client_operation_id, email, expected_revision, role } = newGrant.parse(await context.req.json());
    const operation = `${project.project_id} ${client_operation_id}`;
    const done = operations.get(operation);
    // A repeated request has to be answered before the revision check: the first one has already
    // raised the revision, so the repeat would fail with a conflict.
    if (done) return context.json({ data: { ...done, can_revoke: true } });
    let grant = project.grants.find((one) => one.email === email);
    // A revoked grant still counts with its revision. For an email without a grant, null has to
    // meet null; for a grant at revision 2, the client has to send 2.
    if ((grant?.revision ?? null) !== expected_revision)
      throw refuse(409, 'grant_revision_conflict', { revision: grant?.revision ?? null });
    // A revoked grant is revived under its old id instead of adding a second one, so an email has
    // one grant at most here.
    if (grant) Object.assign(grant, { role, revision: grant.revision + 1, revoked_at: null });
    else project.grants.push((grant = { id: randomUUID(), email, role, revision: 1, revoked_at: null }));
    // Remembered only after success, so a refused operation can be sent again under the same id.
    operations.set(operation, grant);
    return context.json({ data: { ...grant, can_revoke: true } });
  });
  const grantOf = (context: Context) => {
    const grant = asked(context).grants.find(({ id }) => id === context.req.param('grant'));
    // To the routes below, a revoked grant is as good as missing; only a new post for its email
    // brings it back.
    if (!grant || grant.revoked_at) throw refuse(404, 'grant_not_found');
    return grant;
  };
  app.patch(`${projectsPath}/:id/access-grants/:grant`, async (context) => {
    const grant = grantOf(context);
    const wanted = z.object({ role, expected_revision: z.number() }).parse(await context.req.json());
    if (wanted.expected_revision !== grant.revision) throw refuse(409, 'grant_revision_conflict');
    Object.assign(grant, { role: wanted.role, revision: grant.revision + 1 });
    return context.json({ data: { ...grant, can_revoke: true } });
  });
  app.delete(`${projectsPath}/:id/access-grants/:grant`, (context) => {
    const grant = grantOf(context);
    // The record is kept and its revision raised, so whoever grants access again has to know of
    // the revocation.
    Object.assign(grant, { revision: grant.revision + 1, revoked_at: new Date().toISOString() });
    return context.json({ data: null });
  });

  // Films, posters and frames are buffers, so the JSON tells only a film's length and whether a
  // frame exists. Owners and a note's version are cut down to an id and a number.
  app.get('/dev/reviews', (context) =>
    context.json(
      reviews.list().map(({ notes, owner, versions, ...project }) => ({
        ...project,
        owner: owner.id,
        notes: notes.map((note) => ({ ...note, frame: note.frame !== undefined, version: note.version?.number })),
        versions: versions.map((version) => ({ ...version, film: version.film?.length ?? 0, poster: undefined })),
      })),
    ),
  );
  app.post('/dev/reviews', async (context) => {
    const { project_id, ...wanted } = change.parse(await context.req.json());
    // Flags that the body leaves out keep their value.
    Object.assign(reviews.find(project_id), wanted);
    return context.body(null, 204);
  });
}

/**
 * The order of the checks decides: a takedown wins over everything, and a held project without a
 * link, or with a private one, is 'off' and not 'paused'.
 */
function stateOf({ held, opened, settings, takenDown, token }: ReviewProject) {
  if (takenDown) return 'taken_down';
  if (!opened) return 'registered';
  if (!token || settings.access_mode === 'private') return 'off';
  return held ? 'paused' : 'on';
}

/**
 * Private and public are open to everybody; team and invite depend on what the owner is entitled
 * to in the project's space, not on who is asking.
 */
function allow({ owner, spaceId }: ReviewProject, mode: z.infer<typeof access>): void {
  const { allowed_collaborative_access_modes: allowed } = entitlementsOf(owner, spaceId);
  if (mode !== 'private' && mode !== 'public' && !allowed.includes(mode)) throw refuse(403, 'access_mode_not_allowed');
}

/**
 * The revision is written last, so nothing in `wanted` can set it, and each call raises it by
 * exactly one.
 */
function setShare(project: ReviewProject, wanted: Partial<ReviewProject['settings']>): void {
  project.settings = { ...project.settings, ...wanted, revision: project.settings.revision + 1 };
}
