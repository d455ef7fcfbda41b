/*
 * Answers the HTTP requests about brand kits: reading, editing and deleting them, scanning a site
 * to begin one, and moving files in and out. Handlers parse the request and leave the work to the
 * shared kit store, and edits go through its change method, which takes the revision the client
 * expects and a callback that alters the kit in place. A file comes in over several calls: one
 * reserves an upload id and an address, a PUT brings the bytes to that address, and a later edit
 * names the upload id. Larger edits are first planned and then applied, with a digest tying the
 * two calls together.
 */
import { createHash } from 'node:crypto';
import type { Context } from 'hono';
import { z } from 'zod';
import { secret } from '../accounts.ts';
import { makeFile } from '../brandKits/drawings.ts';
import { createScans } from '../brandKits/scans.ts';
import { addItem, applyOps, newItem, writeOps } from '../brandKits/writeOps.ts';
import type { House } from '../house.ts';
import { refused } from '../purses.ts';

const kitRoute = '/v1/brand-kits/:id';
const writeRoute = '/v1/brand/kits/:id';
/**
 * The count is compared with "greater than", so a kit with 60 rules passes and one with 61 is
 * refused.
 */
const mostRules = 60;

/** The brand kits of workspaces, with the files in them and the scans that begin them. */
export function install({ account, app, brandKits: kits }: House): void {
  // One instance serves all the routes below, so a length set through the route for tests holds
  // for scans started by any client.
  const scans = createScans(kits);
  // Keeps scheme, host and port and drops path and query, so the addresses built from it lead back
  // to the host the client called.
  const originOf = (context: Context) => new URL(context.req.url).origin;
  // Ops and revision are hashed together, so the same ops give another digest once the revision
  // moves. The order of keys counts too, because the text of the JSON is hashed. Both callers pass
  // ops as writeOps parsed them, which keeps the two sides comparable.
  const digestOf = (ops: unknown, revision: number) =>
    createHash('sha256')
      .update(JSON.stringify([ops, revision]))
      .digest('hex');

  app.get('/v1/brand-kits', (context) => {
    const { kits: listed } = kits.list(account(context));
    // The scans are moved on first and the list is then read a second time, so that the answer is
    // taken after the advance and not before it.
    for (const { brand_kit_id: id } of listed) scans.advance(id, originOf(context));
    return context.json(kits.list(account(context)));
  });
  app.get(kitRoute, (context) => {
    scans.advance(context.req.param('id'), originOf(context));
    return context.json(kits.read(account(context), context.req.param('id')));
  });
  app.delete(kitRoute, (context) => {
    const { expected_revision: revision, only_if_empty: onlyEmpty } = context.req.query();
    // An absent revision must stay undefined, since Number(undefined) would be NaN. With "7" in
    // the query the store gets the number 7. The other flag counts only when it is exactly "true".
    const expected = revision === undefined ? undefined : Number(revision);
    kits.remove(account(context), context.req.param('id'), expected, onlyEmpty === 'true');
    return context.body(null, 204);
  });
  app.post('/v1/brand/kits', async (context) => {
    const { name } = z.object({ name: z.string().min(1).max(256) }).parse(await context.req.json());
    return context.json({ brand_kit_id: kits.create(account(context), name).brand_kit_id });
  });

  app.post('/v1/brand/scan', async (context) => {
    const { brand_kit_id: id, url } = await context.req.json<{ brand_kit_id: string; url: string }>();
    return context.json(scans.start(account(context), id, url));
  });
  app.get('/v1/brand/scan/:job', (context) =>
    context.json(scans.job(account(context), context.req.param('job'), originOf(context))),
  );
  /** A picture of a site that is being read: anybody may see it. */
  app.get('/brand-sites/:id/:file', async (context) => {
    // The kit is looked up without an account. An unknown kit, one without a look, and a file that
    // makeFile gives nothing for all end in the same 404.
    const look = kits.find(context.req.param('id'))?.look;
    const picture = look && (await makeFile(look, context.req.param('file')));
    return picture ? context.body(picture, 200, { 'content-type': 'image/png' }) : context.notFound();
  });

  /** Where the file of a finished upload lies. */
  const pathFor = (kitId: string) => (upload: string) => {
    // The empty object stands in for an unknown upload, so an unknown id and a reserved one whose
    // bytes never came get the same refusal. A file of zero bytes passes, because an empty array
    // is still truthy.
    const { address, bytes, type } = kits.uploads.get(upload) ?? {};
    if (!bytes || !address || !type) throw refused(400, 'upload_missing', 'This file has not arrived.');
    // The name depends on the type alone: "image/jpeg" is kept as file.jpg, and a type that the
    // table lacks as file.bin.
    return kits.keep(kitId, `file.${endings[type] ?? 'bin'}`, type, bytes);
  };
  app.post(`${writeRoute}/items`, async (context) => {
    const item = newItem.parse(await context.req.json());
    const id = context.req.param('id');
    const add = (kit: Parameters<typeof addItem>[0]) => addItem(kit, item, pathFor(id));
    return context.json(kits.change(account(context), id, item.expected_revision, add));
  });
  app.patch(`${writeRoute}/items/colors/:name`, async (context) => {
    const { expected_revision: revision, role } = await context.req.json<Record<string, unknown>>();
    const changed = kits.change(account(context), context.req.param('id'), revision, ({ doc }) => {
      // The colour is looked for by name inside the callback, on the kit as the store hands it
      // over. The refusal comes before anything in the document is touched.
      const color = doc.spec?.colors?.find(({ name }) => name === context.req.param('name'));
      if (!color) throw refused(404, 'item_not_found', 'There is no such colour.');
      // A string sets the role, while null, a number or a missing field removes it. There is no
      // separate call for clearing a role.
      if (typeof role === 'string') color.role = role;
      else delete color.role;
    });
    return context.json(changed);
  });
  app.post(`${writeRoute}/review`, async (context) => {
    const { expected_revision: revision, item_id: item, verdict } = await context.req.json<Record<string, unknown>>();
    const changed = kits.change(account(context), context.req.param('id'), revision, (kit) => {
      // The earlier verdict on this item is taken out before the new one is added at the end, so
      // changing one's mind replaces an entry and does not pile up a second. Only "drop" hides the
      // item; any other verdict keeps it.
      const others = kit.review.filter(({ item_id: id }) => id !== item);
      kit.review = [...others, { item_id: String(item), status: verdict === 'drop' ? 'hidden' : 'kept' }];
    });
    return context.json(changed);
  });

  app.post(`${writeRoute}/write`, async (context) => {
    const { ops } = z.object({ ops: writeOps }).parse(await context.req.json());
    // Planning alters nothing. It binds the ops to the revision of this moment, and the client
    // sends the digest back as expected_plan_sha256 when it applies them.
    const { revision } = kits.read(account(context), context.req.param('id'));
    return context.json({ ops, plan_sha256: digestOf(ops, revision), revision_seen: revision });
  });
  app.post(`${writeRoute}/write/apply`, async (context) => {
    const asked = await context.req.json<Record<string, unknown>>();
    const ops = writeOps.parse(asked.ops);
    const id = context.req.param('id');
    const { revision } = kits.read(account(context), id);
    // The digest is worked out again from the ops that came now and the revision of now. If the
    // kit was planned at revision 4 and stands at 5, or if the ops differ from the planned ones,
    // the digests don't match and nothing is applied.
    if (asked.expected_plan_sha256 !== digestOf(ops, revision))
      throw refused(409, 'brand_revision_stale', 'The kit changed since this was planned.');
    const changed = kits.change(account(context), id, asked.expected_revision, (kit) => {
      applyOps(kit, ops, pathFor(id));
      // Counted after the ops have run, because the limit is on the rules that result and not on
      // how many the request adds.
      if (kit.doc.rules!.length > mostRules) throw refused(400, 'too_many_rules', 'These are too many rules.');
    });
    return context.json(changed);
  });
  app.put('/v1/workspace/default-brand-kit', async (context) => {
    const { brand_kit_id: id } = await context.req.json<{ brand_kit_id: string }>();
    kits.setDefault(account(context), id);
    return context.json({ default_brand_kit_id: id });
  });

  app.post('/v1/brand/uploads', async (context) => {
    const kitId = context.req.query('brand_kit_id') ?? '';
    kits.read(account(context), kitId);
    const { content_type: type } = await context.req.json<{ content_type: string }>();
    // Two separate secrets: the upload id names the file in later calls, and the address serves
    // only for the PUT. The answer to this request is what ties them together for the client.
    const [upload, address] = [secret(), secret()];
    // The type is fixed here. The PUT does not look at its own content type, so the one stated now
    // decides the ending and the type under which the file is kept.
    kits.uploads.set(upload, { kitId, type, address });
    const headers = { 'content-type': type };
    return context.json({ upload_id: upload, put_url: `${originOf(context)}/brand-storage/${address}`, headers });
  });
  /** Without a sign-in: who knows the address may. */
  app.put('/brand-storage/:address', async (context) => {
    // The map is keyed by upload id, so an address can only be found by walking through the
    // entries.
    const upload = [...kits.uploads.values()].find(({ address }) => address === context.req.param('address'));
    if (!upload) return context.text('expired', 403);
    // The bytes are set on the entry in the map itself, where pathFor and the finalize route find
    // them. A second PUT to the same address replaces them.
    upload.bytes = new Uint8Array(await context.req.arrayBuffer());
    return context.body(null, 200);
  });
  app.post('/v1/brand/uploads/:upload/finalize', (context) => {
    account(context);
    // Finalizing stores nothing and only reports the size. An edit that names the upload checks
    // for the bytes again by itself.
    const { bytes } = kits.uploads.get(context.req.param('upload')) ?? {};
    if (!bytes) throw refused(400, 'upload_missing', 'This file has not arrived.');
    return context.json({ bytes: bytes.length });
  });

  // The pattern lets the parameter run across slashes, which the split of the path below depends
  // on.
  app.get('/v1/brand/media/:path{.+}', async (context) => {
    const path = decodeURIComponent(context.req.param('path'));
    const file = await kits.file(account(context), path);
    if (!file) throw refused(404, 'media_not_found', 'There is no such file.');
    // Pictures of products lie elsewhere, as large files do.
    const [, id, name] = path.split('/');
    // The first segment is skipped, so "a/k1/home.png" leads to the picture home.png of kit k1. It
    // comes after the lookup, so a path without a file gets a 404 and no redirect. A path with
    // fewer segments has no name, fails the pattern and is answered with its bytes.
    if (/^(?:home|times)\.png$/.test(name!)) return context.redirect(`${originOf(context)}/brand-sites/${id}/${name}`);
    return context.body(file.bytes, 200, { 'content-type': file.type });
  });

  /** `{"scanMs": 300}`: for tests that wait for a scan. */
  app.post('/dev/scans', async (context) => {
    const { scanMs } = await context.req.json<{ scanMs: number }>();
    scans.setLength(scanMs);
    return context.body(null, 204);
  });
}

/**
 * Looked up by the exact string, so a type with a parameter, such as "text/plain; charset=utf-8",
 * is not found here and the file ends in "bin".
 */
const endings: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'image/avif': 'avif',
  'image/svg+xml': 'svg',
  'video/mp4': 'mp4',
  'video/webm': 'webm',
  'video/quicktime': 'mov',
  'audio/mpeg': 'mp3',
  'audio/wav': 'wav',
  'audio/mp4': 'm4a',
  'audio/ogg': 'ogg',
  'audio/flac': 'flac',
  'font/woff2': 'woff2',
  'font/woff': 'woff',
  'font/ttf': 'ttf',
  'font/otf': 'otf',
  'application/json': 'json',
  'application/pdf': 'pdf',
  'text/markdown': 'md',
  'text/plain': 'txt',
  'text/csv': 'csv',
  'text/yaml': 'yaml',
};
