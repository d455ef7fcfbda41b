/*
 * Answers for somebody who holds a review link: what the link opens and, for editors and owners,
 * the files behind a version. `asked` turns the token into a project and a visitor, after
 * `account` has been called for the signed-in person. The version routes all pass through
 * `filesOf`, which checks the role and finds the snapshot, and `batch` then hands out read
 * addresses for its files. The list of shared projects starts from the person's email instead of a
 * token.
 */
import type { Context } from 'hono';
import { z } from 'zod';
import type { House } from '../house.ts';
import type { ReviewProject, Version } from '../reviews/reviewRecords.ts';
import { latestReady, refuse } from '../reviews/reviewStore.ts';
import { createVisitors } from '../reviews/visitors.ts';
import { manifestDigest } from '../cloud.ts';

const root = '/v1/vantora/reviews/:token';
/**
 * One request may name at most 1000 digests, and a longer list fails the parse.
 */
const wanted = z.object({ continuation_token: z.string().nullish(), sha256s: z.array(z.string()).max(1000) });

/** What the app of somebody who was given a link asks: what it offers, and the project's files. */
export function install(house: House): void {
  const { account, app, cloud, reviews } = house;
  const visitors = createVisitors(house);
  // The lookup may find nothing, and `admit` is given that result as it is. The `!` relies on
  // `admit` not returning when there is no project.
  const asked = (context: Context) => {
    const project = reviews.byToken(context.req.param('token')!);
    return { visitor: visitors.admit(context, project), project: project! };
  };

  app.get(`${root}/open`, (context) => {
    account(context);
    const { project, visitor } = asked(context);
    const id = context.req.query('version_id');
    // A version asked for by id must exist. Without an id the latest ready one is taken, and if
    // there is none the project is still shown, with no version and `can_get` false.
    const version = id ? project.versions.find(({ version_id }) => version_id === id) : latestReady(project);
    if (id && !version) throw refuse(404, 'version_not_found');
    // A removed composition is treated as absent. Otherwise an editor or owner is told of it, and
    // `newer_than_version` is true when its latest snapshot is not the one this version was made
    // from.
    const composition = cloud.compositions.find((one) => one.id === compositionOf(project, version) && !one.removed);
    const mayEdit = visitor.role === 'editor' || visitor.role === 'owner';
    return context.json({
      data: {
        project: {
          ...{ kind: 'vantora', project_id: project.project_id, title: project.title, owner_name: project.owner.name },
          space_name: project.owner.spaces.find(({ space_id }) => space_id === project.spaceId)?.name ?? null,
        },
        version: version && { id: version.version_id, label: `Version ${version.number}` },
        ...(composition &&
          mayEdit && {
            composition: {
              ...{ space_id: composition.space, composition_id: composition.id },
              newer_than_version: composition.latest?.id !== version?.order.snapshot?.snapshot_id,
            },
          }),
        can_get: mayEdit && version?.order.snapshot !== undefined,
      },
    });
  });

  // Finds the snapshot behind the version in the route. The role is checked first, so a visitor
  // who may not edit gets 403 whether or not the version exists. A version without a snapshot, or
  // whose snapshot cannot be found any more, gives 409.
  function filesOf(context: Context) {
    account(context);
    const { project, visitor } = asked(context);
    if (visitor.role !== 'editor' && visitor.role !== 'owner') throw refuse(403, 'not_editor');
    const version = project.versions.find(({ version_id }) => version_id === context.req.param('version'));
    if (!version) throw refuse(404, 'version_not_found');
    const held = version.order.snapshot;
    const composition = cloud.compositions.find(({ id }) => id === held?.composition_id);
    const snapshot = composition?.snapshots.find(({ id }) => id === held?.snapshot_id);
    if (!snapshot) throw refuse(409, 'files_unavailable');
    return snapshot;
  }
  // Builds read addresses for the digests asked for. Those that are not in the snapshot's manifest
  // are left out without an error, so a caller must compare what came back with what was asked.
  // The stated expiry is one hour ahead.
  const batch = (context: Context, snapshot: ReturnType<typeof filesOf>, digests: string[]) => {
    // Files with equal contents share a digest, so the map holds one size for each content.
    const sizes = new Map(snapshot.manifest.files.map(({ sha256, size }) => [sha256, size]));
    return {
      ...{ snapshot_id: snapshot.id, manifest_sha256: manifestDigest(snapshot.manifest) },
      continuation_token: `more-${snapshot.id}`,
      continuation_expires_at: new Date(Date.now() + 3_600_000).toISOString(),
      urls: digests
        .filter((sha256) => sizes.has(sha256))
        .map((sha256) => {
          const file = { sha256, size: sizes.get(sha256)! };
          return { ...file, ...cloud.grant({ at: 'read', ...file }, context.req.url) };
        }),
    };
  };
  app.get(`${root}/versions/:version/files`, (context) => {
    const snapshot = filesOf(context);
    // Repeated contents are counted once, and the first 200 addresses come along with the
    // manifest. With 450 different digests the other 250 are fetched through the POST route, which
    // fits in one request.
    const first = [...new Set(snapshot.manifest.files.map(({ sha256 }) => sha256))].slice(0, 200);
    return context.json({ data: { manifest: snapshot.manifest, ...batch(context, snapshot, first) } });
  });
  app.post(`${root}/versions/:version/files`, async (context) => {
    const snapshot = filesOf(context);
    return context.json({ data: batch(context, snapshot, wanted.parse(await context.req.json()).sha256s) });
  });
  app.post(`${root}/versions/:version/copies`, (context) => {
    // Called just for its checks: the answer is null, but a visitor who may not have the files
    // still gets the error.
    filesOf(context);
    return context.json({ data: null });
  });

  app.get('/v1/vantora/shared-with-me', (context) => {
    const person = account(context);
    // Filters and pairs in one pass: an empty array drops the project, and a single entry keeps it
    // together with the grant. Revoked grants and removed projects are left out.
    const shared = reviews.list().flatMap((project) => {
      const grant = project.grants.find(({ email, revoked_at }) => email === person.email && !revoked_at);
      return grant && !project.removed ? [{ grant, project }] : [];
    });
    const { origin } = new URL(context.req.url);
    return context.json({
      data: {
        items: shared.map(({ grant, project }) => {
          // A project whose link is off stays in the list, but without `share_token` and
          // `share_url`.
          const isOn = project.token !== null && ['invite', 'public'].includes(project.settings.access_mode);
          return {
            ...{ project_id: project.project_id, title: project.title, role: grant.role },
            ...{ owner_name: project.owner.name, workspace_name: project.owner.space.name },
            ...(isOn && { share_token: project.token, share_url: `${origin}/r/${project.token}` }),
            can_open_in_studio: grant.role === 'editor' && latestReady(project)?.order.snapshot !== undefined,
            poster_url: latestReady(project) ? `${origin}/r/films/${latestReady(project)!.watch}.jpg` : null,
            shared_at: project.createdAt,
          };
        }),
        has_more: false,
      },
    });
  });
}

/**
 * The project's own composition wins, and the one recorded in the version's snapshot is used only
 * when that is null or undefined. The result may be undefined, which then matches no composition.
 */
const compositionOf = ({ compositionId }: ReviewProject, version: Version | undefined) =>
  compositionId ?? version?.order.snapshot?.composition_id;
