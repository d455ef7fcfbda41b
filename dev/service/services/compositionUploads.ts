/*
 * Takes in new versions of a composition and serves stored content back. An upload is begun with a
 * manifest and an idempotency key, the client asks for addresses for the files, puts the bytes
 * there and then submits the upload for verification. Addresses are grants handed out by the
 * shared cloud object, and the kind of grant decides what a storage request may do. Small files,
 * such as preview pictures, take a shorter way of their own, without a manifest.
 */
import { randomUUID } from 'node:crypto';
import { Readable } from 'node:stream';
import type { ReadableStream } from 'node:stream/web';
import type { Context } from 'hono';
import { z } from 'zod';
import { type Upload, begun, manifestDigest } from '../cloud.ts';
import type { House } from '../house.ts';
import { refused } from '../purses.ts';
import { askedComposition, compositionPath } from './compositions.ts';

/**
 * Lower case only, so that digests can be compared as plain strings with those in the manifest. It
 * serves for whole files and for parts.
 */
const digest = z.string().regex(/^[\da-f]{64}$/);
/**
 * Whether a file has parts decides its way: with the list it is sent in pieces, without it as one
 * blob. An empty list still counts as in pieces. Part numbers begin at 1.
 */
const wanted = z.object({
  files: z.array(
    z.object({
      sha256: digest,
      multipart_upload_id: z.string().nullish(),
      parts: z.array(z.object({ part_number: z.number().int().min(1), sha256: digest })).optional(),
    }),
  ),
});
type WantedFile = z.infer<typeof wanted>['files'][number];

/**
 * Null passes through, so a deadline that is not set shows as null in the answer and not as a date
 * in 1970.
 */
const time = (at: number | null) => at && new Date(at).toISOString();

/** How a version comes to the cloud: begun under a key, its files into the storage, then looked at. */
export function install(house: House): void {
  const { account, app, cloud } = house;
  const path = `${compositionPath}/uploads`;

  function told(compositionId: string, upload: Upload) {
    const { completedAt, deadline, error, id, order, snapshotId, status, verifyBy } = upload;
    // The upload holds only the id of its snapshot, so the snapshot is searched for across the
    // compositions. As long as none matches, the result is null.
    const snapshot = cloud.compositions.flatMap(({ snapshots }) => snapshots).find((one) => one.id === snapshotId);
    return {
      ...{ upload_id: id, composition_id: compositionId, snapshot_id: snapshotId, status, error_code: error },
      base_snapshot_id: order.base_snapshot_id,
      resolves_conflict_snapshot_ids: order.resolves_conflict_snapshot_ids,
      manifest_sha256: manifestDigest(order.manifest),
      ...{ upload_deadline: time(deadline), verification_deadline: time(verifyBy), completed_at: completedAt },
      result: snapshot
        ? {
            snapshot_id: snapshot.id,
            publication_outcome: snapshot.publication_outcome,
            conflicted_with_snapshot_id: snapshot.conflicted_with_snapshot_id,
          }
        : null,
    };
  }
  // The right to the composition is checked first, and the upload is then searched for only within
  // that composition. An upload id that belongs to another one is therefore not found.
  function asked(context: Context) {
    const composition = askedComposition(house, context);
    const upload = composition.uploads.find(({ id }) => id === context.req.param('upload'));
    if (!upload) throw refused(404, 'vantora_upload_not_found', 'There is no such upload.');
    return { composition, upload };
  }

  app.post(path, async (context) => {
    const composition = askedComposition(house, context);
    const key = context.req.header('idempotency-key');
    if (!key) throw refused(400, 'idempotency_key', 'The request has no idempotency key.');
    const order = begun.parse(await context.req.json());
    const { isNew, upload } = cloud.begin(composition, { by: account(context), key, order });
    // The needed files are told both for a new upload and for one begun before, so a client that
    // repeats the request can go on where it stopped. Only the status tells the two apart.
    const answer = { ...told(composition.id, upload), needed_files: cloud.needed(upload) };
    return context.json(answer, isNew ? 201 : 200);
  });
  app.get(`${path}/:upload`, (context) => {
    const { composition, upload } = asked(context);
    return context.json(told(composition.id, upload));
  });
  app.post(`${path}/:upload/cancel`, (context) => {
    const { composition, upload } = asked(context);
    // Cancelling has no status of its own: the upload counts as failed, with "cancelled" as the
    // error.
    Object.assign(cloud.pending(upload), { status: 'failed', error: 'cancelled' });
    return context.json(told(composition.id, upload));
  });
  app.post(`${path}/:upload/verification`, (context) => {
    const { composition, upload } = asked(context);
    cloud.submit(composition, cloud.pending(upload));
    return context.json(told(composition.id, upload));
  });

  /** A part that has arrived before needs no address: it is told as stored. */
  function partGrants(upload: Upload, { parts = [], sha256 }: WantedFile, base: string) {
    // The record of a file is made when it is first asked about and found again by digest later,
    // so its id and the parts that have arrived outlast repeated requests.
    const file = upload.parts.get(sha256) ?? { id: randomUUID(), stored: new Map<number, string>() };
    upload.parts.set(sha256, file);
    // If part 1 is stored and parts 1 and 2 are asked for, part 1 comes back as stored and only
    // part 2 gets an address. A part with the same number but another digest gets an address too.
    // The map of stored parts goes along with the grant, since the PUT route notes the arrival
    // there.
    const granted = parts.map(({ part_number: number, sha256: part }) =>
      file.stored.get(number) === part
        ? { part_number: number, stored: true }
        : {
            part_number: number,
            headers: {},
            ...cloud.grant({ at: 'part', sha256: part, number, stored: file.stored }, base),
          },
    );
    const expires_at = new Date(Date.now() + cloud.rules().grantSeconds * 1000).toISOString();
    return { sha256, multipart_upload_id: file.id, expires_at, parts: granted };
  }
  app.post(`${path}/:upload/upload-urls`, async (context) => {
    const upload = cloud.pending(asked(context).upload);
    const { files } = wanted.parse(await context.req.json());
    // Sizes come from the manifest given when the upload was begun, not from this request. A
    // digest that is not listed there has no size and is refused.
    const sizes = new Map(upload.order.manifest.files.map(({ sha256, size }) => [sha256, size]));
    const grants = files.map((file) => {
      const { parts, sha256 } = file;
      const size = sizes.get(sha256);
      if (size === undefined) throw refused(400, 'file_not_listed', 'The version has no such file.');
      return parts
        ? partGrants(upload, file, context.req.url)
        : { sha256, headers: {}, ...cloud.grant({ at: 'blob', sha256, size }, context.req.url) };
    });
    return context.json({ files: grants });
  });

  app.post('/v2/uploads', (context) => {
    account(context);
    // Nothing is kept yet: the id travels in the grant, and the content is filed under it when the
    // PUT arrives.
    const upload = randomUUID();
    const { url } = cloud.grant({ at: 'small', upload }, context.req.url);
    return context.json({ data: { upload_id: upload, upload_url: url, headers: {} } });
  });

  /** Without a sign-in: who knows the address may. 403: it has run out. 412: the content is here. 400: it is another one. */
  app.put('/storage/:grant', async (context) => {
    const grant = cloud.granted(context.req.param('grant'));
    // A grant for reading is good for GET only, so here it is treated like one that has run out.
    if (!grant || grant.at === 'read') return context.text('expired', 403);
    const body = context.req.raw.body as ReadableStream | null;
    if (grant.at === 'small') {
      cloud.small.set(grant.upload, new Uint8Array(await context.req.arrayBuffer()));
      return context.body(null, 200);
    }
    const { sha256 } = grant;
    if (grant.at === 'blob' && cloud.blobs.has(sha256)) return context.text('exists', 412);
    // The grant of a part carries no size, so the length the client states is used. For a blob the
    // size from the manifest counts.
    const size = grant.at === 'blob' ? grant.size : Number(context.req.header('content-length'));
    if (!(await cloud.blobs.keep(body, { sha256, size }))) return context.text('another content', 400);
    // Reached only when the content was kept, so a refused part is not noted as stored and will
    // get a new address when asked for again.
    if (grant.at === 'part') grant.stored.set(grant.number, sha256);
    cloud.stored.push({ sha256, ...(grant.at === 'part' && { part: grant.number }) });
    return context.body(null, 200);
  });
  app.get('/storage/:grant', (context) => {
    const grant = cloud.granted(context.req.param('grant'));
    // A grant for a small file works in both directions, PUT and GET. If nothing has been put
    // there yet, the answer is an empty body and not an error.
    if (grant?.at === 'small') return context.body(new Uint8Array(cloud.small.get(grant.upload) ?? []));
    if (grant?.at !== 'read') return context.text('expired', 403);
    // The content is passed on as a stream, so a large file need not fit into memory. The length
    // is taken from the grant.
    const file = Readable.toWeb(cloud.blobs.open(grant.sha256)) as unknown as ReadableStream;
    return context.body(file as never, 200, { 'content-length': String(grant.size) });
  });
}
