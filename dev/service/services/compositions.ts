/*
 * Keeps the projects of a workspace and their versions reachable over HTTP: creating, renaming,
 * removing, listing, settling conflicts, downloading and previews. The composition routes pass
 * through one gate that checks the person's rights and finds the composition, and the upload
 * routes use the same gate. State lives in the shared cloud object, and the small functions that
 * begin with "told" turn it into the fields a client sees. Refusals are thrown, so a handler can
 * go on as if each lookup had succeeded.
 */
import type { Context } from 'hono';
import { z } from 'zod';
import { type Composition, type Snapshot, manifestDigest } from '../cloud.ts';
import type { House } from '../house.ts';
import { refused } from '../purses.ts';

/**
 * Both the default and the upper bound: a client that asks for 200 gets 50.
 */
const pageSize = 50;
const titled = z.object({ title: z.string().min(1).max(200) });
/**
 * The digests are not checked for their form, because the download route compares them with the
 * manifest anyway.
 */
const wanted = z.object({
  snapshot_id: z.string().optional(),
  continuation_token: z.string().optional(),
  sha256s: z.array(z.string()).max(1000),
});

const root = '/v3/vantora/workspaces/:space';
export const compositionPath = `${root}/compositions/:composition`;

/** Who asks may work in the workspace, or on this one composition through a review that was shared with them. */
export function askedComposition({ account, cloud, reviews }: House, context: Context): Composition {
  // Rights are checked before the lookup, so a stranger gets the same 403 whether or not the
  // composition exists. A removed composition is answered like an unknown one.
  const { space, composition: id } = context.req.param() as Record<string, string>;
  const person = account(context);
  const isMember = person.spaces.some(({ space_id }) => space_id === space);
  const review = context.req.header('x-vantora-review-project');
  // Sharing needs the review header, and then either the rules name exactly this composition for
  // that review or the reviews let the person edit it. It opens this one composition and not the
  // rest of the workspace.
  const isShared = review && (cloud.rules().shares[review] === id || reviews.mayEdit(review, person, id!));
  if (!isMember && !isShared) {
    throw refused(403, 'vantora_workspace_forbidden', 'This workspace is not yours.');
  }
  // The workspace has to match as well as the id, so a member of one workspace can't reach a
  // composition of another by putting its id into the path.
  const found = cloud.compositions.find((one) => one.space === space && one.id === id);
  if (found && !found.removed) return found;
  throw refused(404, 'vantora_composition_not_found', 'There is no such project.');
}

export function toldSnapshot({ id: composition_id }: Composition, snapshot: Snapshot, withManifest = false) {
  // The preview is dropped and the manifest is added back only on request. Everything else is
  // passed on as it is, so a field newly added to Snapshot goes out to clients unless it is taken
  // out here.
  const { manifest, preview: _own, ...told } = snapshot;
  return { ...told, composition_id, client_type: 'desktop', ...(withManifest && { manifest }) };
}

/** Projects in the cloud and their versions. What a test asks of them: `GET` and `POST /dev/cloud`. */
export function install(house: House): void {
  const { account, app, cloud } = house;
  const asked = (context: Context) => askedComposition(house, context);

  // Without a version yet, the latest id is null and the time of creation stands in for the last
  // update.
  const told = ({ createdAt, id, latest, space, title }: Composition) => ({
    ...{ id, space_id: space, title, latest_snapshot_id: latest?.id ?? null, created_at: createdAt },
    updated_at: latest?.created_at ?? createdAt,
  });
  // The etag goes out with each such answer, so the client can send it back as if-none-match.
  const answer = (context: Context, composition: Composition, status: 200 | 201 = 200) =>
    context.json(told(composition), status, { etag: composition.etag });

  // The id comes from the path unless the caller passes one. Only the versions of the given
  // composition are searched.
  function snapshotOf(context: Context, composition: Composition, id = context.req.param('snapshot')): Snapshot {
    const found = composition.snapshots.find((one) => one.id === id);
    if (found) return found;
    throw refused(404, 'vantora_snapshot_not_found', 'There is no such version.');
  }
  function page<Item>(context: Context, all: Item[]) {
    // The token is simply the position to go on from. With 120 items the first page ends at 50 and
    // gives "50", the next gives "100", and the last would end at 150, which is past the end, so
    // its token is null.
    const from = Number(context.req.query('token') ?? 0);
    const to = from + Math.min(Number(context.req.query('limit') ?? pageSize), pageSize);
    return { items: all.slice(from, to), next_token: to < all.length ? String(to) : null };
  }

  app.get(`${root}/composition-sync/limits`, (context) => {
    const space = context.req.param('space');
    // Limits and usage concern the whole workspace, so a shared review does not help here: only
    // members get an answer.
    if (!account(context).spaces.some(({ space_id }) => space_id === space)) return context.notFound();
    const rules = cloud.rules();
    return context.json({
      sync_allowed: rules.syncAllowed,
      limits: {
        ...{ max_compositions: rules.maxCompositions, max_files: rules.maxFiles, max_file_bytes: rules.maxFileBytes },
        ...{ max_project_bytes: rules.maxProjectBytes, max_manifest_bytes: rules.maxManifestBytes },
      },
      usage: { compositions: cloud.compositions.filter((one) => one.space === space && !one.removed).length },
    });
  });

  app.get(`${root}/compositions`, (context) => {
    const space = context.req.param('space');
    if (!account(context).spaces.some(({ space_id }) => space_id === space)) return context.notFound();
    // Removed compositions stay in the cloud's list, so they have to be left out here as well as
    // in the count of usage.
    const all = cloud.compositions.filter((one) => one.space === space && !one.removed);
    return context.json(page(context, all.map(told)));
  });
  app.put(compositionPath, async (context) => {
    const { space, composition: id } = context.req.param();
    // A member may name a composition that does not exist yet, so the gate is skipped. Anyone else
    // has to pass it, and it throws unless the composition is there and shared with them. So only
    // members can create.
    if (!account(context).spaces.some(({ space_id }) => space_id === space)) asked(context);
    const { composition, isNew } = cloud.create(space, id, titled.parse(await context.req.json()).title);
    // A composition that was there before goes through the gate once more, which turns a removed
    // one into a 404.
    return answer(context, isNew ? composition : asked(context), isNew ? 201 : 200);
  });
  app.get(compositionPath, (context) => {
    const composition = asked(context);
    const { etag } = composition;
    // The tags are compared as whole strings. On a match the client keeps its copy and gets no
    // body.
    return context.req.header('if-none-match') === etag
      ? context.body(null, 304, { etag })
      : answer(context, composition);
  });
  app.patch(compositionPath, async (context) => {
    const composition = asked(context);
    cloud.rename(composition, titled.parse(await context.req.json()).title);
    return answer(context, composition);
  });
  app.delete(compositionPath, (context) => {
    const composition = asked(context);
    cloud.remove(composition);
    return answer(context, composition);
  });

  app.get(`${compositionPath}/snapshots`, (context) => {
    const composition = asked(context);
    const state = context.req.query('conflict_state');
    // Without the query parameter all versions are listed, otherwise those whose state is exactly
    // the one asked for.
    const all = composition.snapshots.filter(({ conflict_state }) => !state || conflict_state === state);
    return context.json(
      page(
        context,
        all.map((one) => toldSnapshot(composition, one)),
      ),
    );
  });
  app.get(`${compositionPath}/snapshots/:snapshot`, (context) => {
    const composition = asked(context);
    const withManifest = context.req.query('include') === 'manifest';
    return context.json(toldSnapshot(composition, snapshotOf(context, composition), withManifest));
  });
  app.post(`${compositionPath}/conflicts/:snapshot/discard`, (context) => {
    const composition = asked(context);
    const snapshot = snapshotOf(context, composition);
    // Only an open conflict changes. Discarding twice, or discarding a version in another state,
    // leaves it as it is and still answers with the version.
    if (snapshot.conflict_state === 'open') snapshot.conflict_state = 'discarded';
    return context.json(toldSnapshot(composition, snapshot));
  });

  app.post(`${compositionPath}/download-urls`, async (context) => {
    const composition = asked(context);
    const { continuation_token, sha256s, snapshot_id } = wanted.parse(await context.req.json());
    // A continuation is only the snapshot's id with a word before it: it goes on with the same one, whatever came since.
    const snapshot = snapshotOf(context, composition, snapshot_id ?? continuation_token?.replace(/^more-/, ''));
    const sizes = new Map(snapshot.manifest.files.map(({ sha256, size }) => [sha256, size]));
    // Checked for the whole list before any address is made, so a request gets all its addresses
    // or none, and the sizes read below are sure to exist. An empty list passes and gives no
    // addresses.
    if (!sha256s.every((sha256) => sizes.has(sha256))) {
      throw refused(409, 'vantora_snapshot_not_downloadable', 'The version has no such file.');
    }
    const urls = sha256s.map((sha256) => {
      const file = { sha256, size: sizes.get(sha256)! };
      // The size goes into the grant because the storage route states it as the content length.
      return { ...file, ...cloud.grant({ at: 'read', ...file }, context.req.url) };
    });
    return context.json({
      ...{ snapshot_id: snapshot.id, manifest_sha256: manifestDigest(snapshot.manifest), urls },
      continuation_token: `more-${snapshot.id}`,
      continuation_expires_at: new Date(Date.now() + 3_600_000).toISOString(),
    });
  });

  // An address is granted anew for each answer, while the version stays the same until another
  // picture is set. A client can tell by it whether its copy is still good.
  const previewOf = (context: Context, { preview }: Snapshot) =>
    context.json({
      preview: preview
        ? { ...cloud.grant({ at: 'small', upload: preview.upload }, context.req.url), version: preview.version }
        : null,
    });
  app.get(`${compositionPath}/snapshots/:snapshot/preview`, (context) =>
    previewOf(context, snapshotOf(context, asked(context))),
  );
  app.post(`${compositionPath}/snapshots/:snapshot/preview`, async (context) => {
    const snapshot = snapshotOf(context, asked(context));
    const { upload_id: upload } = z.object({ upload_id: z.string() }).parse(await context.req.json());
    // The picture has to be put into the storage first. An id whose content has not come is
    // refused, so a preview never points to an upload without content at the moment it is set.
    if (!cloud.small.has(upload)) throw refused(409, 'upload_missing', 'The picture has not arrived.');
    snapshot.preview = { upload, version: upload };
    return previewOf(context, snapshot);
  });

  app.get('/dev/cloud', (context) =>
    context.json({
      compositions: cloud.compositions.map((one) => ({
        ...told(one),
        removed: one.removed,
        snapshots: one.snapshots.map((snapshot) => toldSnapshot(one, snapshot, true)),
      })),
      stored: cloud.stored,
    }),
  );
  app.post('/dev/cloud', async (context) => {
    cloud.change(await context.req.json());
    return context.body(null, 204);
  });
}
