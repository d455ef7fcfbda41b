/*
 * Takes films from an order to a finished version on a review page. An order creates a version
 * with an upload address, the film is put there and compared with the announced size and checksum,
 * and the call to complete starts `look` in the background. That makes the poster and settles the
 * status by a verdict, while the client asks for the export again to follow it. The status goes
 * from upload_pending through processing and checking to ready or failed, and most steps test it
 * first, so calls out of order change nothing.
 */
import { createHash } from 'node:crypto';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Context } from 'hono';
import { z } from 'zod';
import { secret } from '../accounts.ts';
import type { House } from '../house.ts';
import type { ReviewProject, Version, VersionOrder } from '../reviews/reviewRecords.ts';
import { createVersion, refuse } from '../reviews/reviewStore.ts';
import { projectsPath } from './reviewProjects.ts';

const snapshot = z.object({ composition_id: z.string(), snapshot_id: z.string() });
/**
 * The checksum has to be in lower case, since it is compared as text with a hex digest that is.
 */
const order: z.ZodType<VersionOrder> = z.object({
  client_operation_id: z.string().min(1),
  title_snapshot: z.string().max(255),
  coordinate_width: z.number().positive(),
  coordinate_height: z.number().positive(),
  duration_seconds: z.number().positive(),
  source_fingerprint: z.string().nullable(),
  local_upload: z.object({
    size_bytes: z.number().int().positive(),
    checksum_sha256: z.string().regex(/^[\da-f]{64}$/),
    content_type: z.literal('video/mp4'),
  }),
  snapshot: snapshot.optional(),
  from_review: z.unknown().optional(),
});
/** What becomes of the next film, or of one that is there. */
const ruling = z.object({
  next: z.enum(['pass', 'reject', 'hold']).optional(),
  video_id: z.string().optional(),
  status: z.enum(['ready', 'failed']).optional(),
  review_request: z.enum(['available', 'requested', 'resolved']).optional(),
});

const strikesUntilBlocked = 3;

/** Films on their way to a review page. `POST /dev/rulings` turns them down, holds them back or lets them through. */
export function install({ account, app, cloud, reviews }: House): void {
  // The video is sought within the managed project only, so one from another project gives 404.
  const asked = (context: Context) => {
    const project = reviews.managed(context.req.param('id')!, account(context));
    const version = project.versions.find(({ video_id }) => video_id === context.req.param('video'));
    if (!version) throw refuse(404, 'export_not_found');
    return { project, version };
  };
  const byVideo = (id: string) =>
    reviews
      .list()
      .flatMap(({ versions }) => versions)
      .find((one) => one.video_id === id);

  // The upload address is given only while the film is awaited. It is built on the address of the
  // request itself, so it points to the host that the client has just reached.
  const told = (context: Context, version: Version) => ({
    ...{ video_id: version.video_id, version_id: version.version_id, status: version.status },
    ...{ screening: version.screening, failure_reason: version.failure, moderation: version.moderation },
    upload:
      version.status === 'upload_pending'
        ? {
            put_url: new URL(`/review-films/${version.video_id}?grant=${version.grant}`, context.req.url).href,
            headers: { 'content-type': 'video/mp4' },
          }
        : null,
  });

  app.post(`${projectsPath}/:id/exports`, async (context) => {
    const project = reviews.managed(context.req.param('id'), account(context));
    const wanted = order.parse(await context.req.json());
    // A repeated order gets the version it made before. This comes ahead of the other checks, so a
    // repeat is not refused for strikes gathered since.
    const known = project.versions.find(({ operationId }) => operationId === wanted.client_operation_id);
    if (known) return context.json({ data: told(context, known) });
    const strikes = strikesOf(project);
    if (strikes >= strikesUntilBlocked) throw refuse(403, 'export_blocked');
    if (wanted.snapshot && !cloud.compositions.some((one) => holds(one, wanted.snapshot!)))
      throw refuse(409, 'snapshot_mismatch');
    return context.json({ data: told(context, createVersion(project, wanted)) });
  });
  app.get(`${projectsPath}/:id/exports/:video`, (context) => {
    const { version } = asked(context);
    // Each time the export is read before its film has arrived, a new grant replaces the old one,
    // and upload addresses given earlier stop working. The client has to use the latest answer.
    if (version.status === 'upload_pending' && version.film === undefined) version.grant = secret();
    return context.json({ data: told(context, version) });
  });

  /** Without a sign-in: who knows the address may, once. */
  app.put('/review-films/:video', async (context) => {
    const version = byVideo(context.req.param('video'));
    // An unknown video, a wrong grant and a film already completed all get the same answer.
    if (version?.status !== 'upload_pending' || context.req.query('grant') !== version.grant)
      return context.text('expired', 403);
    const film = Buffer.from(await context.req.arrayBuffer());
    const { checksum_sha256, size_bytes } = version.order.local_upload;
    const digest = createHash('sha256').update(film).digest('hex');
    // A film that differs from the order is not stored, and the version goes on waiting for its
    // upload.
    if (film.length !== size_bytes || digest !== checksum_sha256) return context.text('another content', 400);
    version.film = film;
    return context.body(null, 200);
  });
  app.post(`${projectsPath}/:id/exports/:video/complete`, (context) => {
    const { project, version } = asked(context);
    // The status changes before `look` starts, so a second call to complete does not start another
    // one.
    if (version.film && version.status === 'upload_pending') {
      version.status = 'processing';
      // The verdict is taken now, not when the poster is done, so a ruling sent in between counts
      // for a later film. The answer does not wait and still says 'processing'.
      void look(project, version, reviews.takeVerdict());
    }
    return context.json({ data: told(context, version) });
  });

  app.post(`${projectsPath}/:id/exports/:video/review-request`, (context) => {
    const { version } = asked(context);
    // A film without moderation ends here too, as does a second request for the same film.
    if (version.moderation?.review_request !== 'available') throw refuse(409, 'review_not_available');
    version.moderation.review_request = 'requested';
    return context.json({ data: { moderation: version.moderation } });
  });
  app.put(`${projectsPath}/:id/versions/:version/snapshot`, async (context) => {
    const project = reviews.managed(context.req.param('id'), account(context));
    const version = project.versions.find(({ version_id }) => version_id === context.req.param('version'));
    if (!version) throw refuse(404, 'version_not_found');
    const wanted = snapshot.parse(await context.req.json());
    // A snapshot is attached once and not replaced, whether it came with the order or through this
    // route.
    if (version.order.snapshot) throw refuse(409, 'snapshot_already_attached');
    if (!cloud.compositions.some((one) => holds(one, wanted))) throw refuse(409, 'snapshot_mismatch');
    version.order.snapshot = wanted;
    return context.json({ data: null });
  });

  app.post('/dev/rulings', async (context) => {
    const { next, review_request, status, video_id } = ruling.parse(await context.req.json());
    if (next) reviews.setVerdict(next);
    const version = video_id && byVideo(video_id);
    // This is how a held film gets on: `look` has ended and left it at 'checking', and only a
    // ruling gives it another status.
    if (version && status) Object.assign(version, { status, screening: null });
    if (version && review_request && version.moderation) version.moderation.review_request = review_request;
    return context.body(null, 204);
  });
}

type Composition = House['cloud']['compositions'][number];
const holds = ({ id, snapshots }: Composition, wanted: { composition_id: string; snapshot_id: string }) =>
  id === wanted.composition_id && snapshots.some((one) => one.id === wanted.snapshot_id);

/**
 * Moderation is what `look` puts on a rejected film; one that failed in processing gets none and
 * is no strike.
 */
const strikesOf = ({ versions }: ReviewProject) => versions.filter(({ moderation }) => moderation).length;

/** Processes the film and looks at it, as long as that takes. */
async function look(project: ReviewProject, version: Version, verdict: 'pass' | 'reject' | 'hold'): Promise<void> {
  try {
    // Making the poster also tests the film: if ffmpeg gets no picture out of it, the version
    // fails before any verdict counts.
    version.poster = await posterOf(version.film!);
  } catch {
    return void Object.assign(version, { status: 'failed', failure: 'processing_failed' });
  }
  Object.assign(version, { status: 'checking', screening: verdict === 'hold' ? 'held' : 'checking' });
  if (verdict === 'hold') return;
  if (verdict === 'pass') return void Object.assign(version, { status: 'ready', screening: null });
  // Plus one, because this version has no moderation yet. With two rejected films before it, this
  // makes 3, and the next order is blocked.
  const moderation = {
    message: 'This video was not put on the page, because it shows something that the guidelines do not allow.',
    review_request: 'available',
    strikes: strikesOf(project) + 1,
  };
  Object.assign(version, { status: 'failed', screening: null, failure: 'content_rejected', moderation });
}

/** The picture of a moment of a film, as a JPEG. */
export async function posterOf(film: Buffer, seconds = 0): Promise<Buffer> {
  // A folder for each call, since the file names inside are fixed and calls may overlap.
  const folder = await mkdtemp(join(tmpdir(), 'vantora-review-'));
  try {
    const file = join(folder, 'film.mp4');
    await writeFile(file, film);
    const picture = ['-frames:v', '1', '-q:v', '3', '-f', 'image2', join(folder, 'still.jpg')];
    // `-ss` stands before `-i`, so ffmpeg jumps to the moment in the input instead of decoding
    // everything up to it.
    await runFfmpeg(['-ss', String(seconds), '-i', file, ...picture]);
    // The `await` is needed: without it, the folder would be removed while the file is still being
    // read.
    return await readFile(join(folder, 'still.jpg'));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
