/*
 * Changes the markup of project pages on request: deletes, cuts, patches, groups and inserts
 * elements, or tells whether they exist. Routes for one file go through `on`, which opens the page
 * before its handler runs; the handler makes a new text and `writeOne` stores it against the text
 * that was opened. The two routes for several files work out all results first and hand them to
 * `write` in one call, so a refusal on the way leaves the files as they were. No state outlives a
 * request.
 */
import { checkInsertionCycle, insertScene } from '@vantora/core/source/insertScene.ts';
import { cutElement } from '@vantora/core/source/cutElement.ts';
import { unwrapGroup, wrapElements } from '@vantora/core/source/groupElements.ts';
import { readPage } from '../reading/readPage.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { removeElements, type ElementPatch } from '@vantora/core/source/patchElement.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { FileWrite, Written } from '@vantora/studio-contracts/history/write.ts';
import { contentVersion } from '@vantora/system/files/contentVersion.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import type { Context, Hono } from 'hono';
import { z } from 'zod';
import type { ServedProject, StudioParts } from './parts.ts';
import {
  checkPath,
  elementTarget,
  notFound,
  readBody,
  readStep,
  Refused,
  restOfPath,
  tokenOf,
  writableProjectOf,
} from './projectRequest.ts';

/**
 * Checks only the shape; which names and values may enter a page is decided by `refuseUnsafe`,
 * which must run before the patch is applied.
 */
const operation = z.object({
  type: z.enum(['inline-style', 'attribute', 'html-attribute', 'text-content', 'ensure-id']),
  property: z.string(),
  value: z.string().nullable(),
});
const patch = z.object({ target: elementTarget, operations: z.array(operation) });
const finite = z.number().finite();
/**
 * Tracks are whole numbers, so 1.5 is refused.
 */
const track = finite.int();

/** Handlers and addresses that run code would come in by an edit of the page's looks. */
function unsafePaths(patches: readonly ElementPatch[]): string[] {
  return patches.flatMap(({ operations }, at) =>
    operations.flatMap(({ type, property, value }, index) => {
      // Styles and text are not tested here; the rules below concern what is written as an
      // attribute.
      const isAttribute = type === 'attribute' || type === 'html-attribute';
      const isHandler = type === 'html-attribute' && /^on/i.test(property);
      const runs = isAttribute && /^\s*(?:javascript|vbscript):/i.test(value ?? '');
      // A space, quote, `=`, `<`, `>` or `/` in a name could end the attribute and start other
      // markup, so a name such as `a b` is refused. An empty name fails as well.
      const isBroken = isAttribute && !/^[^\s"'<>/=\0]+$/.test(property);
      // The place is told by index: the first operation of the second patch is
      // `patches[1].operations[0]`.
      return isHandler || runs || isBroken ? [`patches[${at}].operations[${index}]`] : [];
    }),
  );
}

function refuseUnsafe(patches: readonly ElementPatch[]) {
  const paths = unsafePaths(patches);
  if (paths.length) throw new Refused(400, 'unsafe value', { paths });
}

/**
 * A page as it was when the request opened it. `html` is both the base of the edit and the
 * `before` of the write, so it must stay unchanged in between.
 */
interface Opened {
  project: ServedProject;
  path: string;
  html: string;
}

export function installMutationRoutes(routes: Hono, parts: StudioParts): void {
  // Gives null where the read finds no file, so that each caller can choose its own answer.
  const readText = async ({ dir }: ServedProject, path: string) =>
    (await unlessMissing(readInside(dir, path)))?.toString('utf8') ?? null;

  async function open(context: Context, route: string): Promise<Opened> {
    const project = await writableProjectOf(context, parts);
    const path = await checkPath(project, restOfPath(context, `file-mutations/${route}`), {
      mustExist: true,
      write: true,
    });
    const html = await readText(project, path);
    // The file may vanish between the path check and the read.
    if (html === null) throw notFound();
    return { project, path, html };
  }

  /** Writes texts only where the files still are what the change was made from. */
  async function write(context: Context, project: ServedProject, label: string, files: FileWrite[]): Promise<Written> {
    const answer = await parts.writes.write(project.dir, readStep(context, label), files, tokenOf(context));
    // The writer's whole answer goes along with the 409, so the caller sees more than the message.
    if (!answer.ok) throw new Refused(409, answer.error, { ...answer });
    return answer;
  }

  // Stores one new text and builds the fields that the single-file routes answer with. `content`
  // repeats `after`, and the new version is also sent as etag.
  async function writeOne(context: Context, { project, path, html }: Opened, label: string, after: string) {
    const { files, entryId } = await write(context, project, label, [{ path, before: html, after }]);
    const { changed, version, backupPath = null } = files[0]!;
    context.header('etag', version);
    return { changed, path, version, backupPath, entryId, before: html, after, content: after };
  }

  // Opening asks for a writable project and an existing file, and this holds for the probe routes
  // too, though they write nothing.
  const on = (route: string, answer: (context: Context, file: Opened) => Promise<Response>) =>
    routes.post(`/projects/:id/file-mutations/${route}/*`, async (context) =>
      answer(context, await open(context, route)),
    );

  on('remove-elements', async (context, file) => {
    const { targets } = await readBody(
      context,
      z.object({ targets: z.array(elementTarget).min(1) }),
      'targets required',
    );
    return context.json({ ok: true, ...(await writeOne(context, file, 'Delete', removeElements(file.html, targets))) });
  });

  on('split-element', async (context, file) => {
    const body = z.object({
      target: elementTarget,
      splitTime: finite,
      newId: z.string().min(1),
      elementStart: finite.optional(),
      elementDuration: finite.optional(),
    });
    const { elementStart, elementDuration, ...cut } = await readBody(
      context,
      body,
      'target, splitTime, and newId required',
    );
    // The timing is passed on only when both numbers came; one alone is dropped, as if neither had
    // been sent.
    const known = elementStart !== undefined && elementDuration !== undefined ? { elementStart, elementDuration } : {};
    const result = cutElement(file.html, { ...cut, ...known });
    // Nothing was cut: the answer is a normal 200 with `ok: false`, the unchanged text and its
    // version, and no write takes place.
    if (!result) {
      const version = contentVersion(file.html);
      context.header('etag', version);
      return context.json({ ok: false, changed: false, content: file.html, path: file.path, version });
    }
    return context.json({ ok: true, ...(await writeOne(context, file, 'Split', result.html)), newId: result.newId });
  });

  on('patch-elements-batch', async (context, file) => {
    const body = z.object({ patches: z.array(patch).min(1) });
    const { patches } = await readBody(context, body, 'patches with target and operations required');
    refuseUnsafe(patches as ElementPatch[]);
    const { html, matched } = await readPage('patched', file.html, patches as ElementPatch[]);
    // All or nothing: if `matched` is `[true, false]`, the old text is written back unchanged, and
    // the caller learns from `matched` which target was not found.
    const after = matched.every(Boolean) ? html : file.html;
    return context.json({ ok: true, ...(await writeOne(context, file, 'Edit', after)), matched });
  });

  on('patch-element', async (context, file) => {
    const edit = (await readBody(context, patch, 'target and operations required')) as ElementPatch;
    refuseUnsafe([edit]);
    const { html, matched } = await readPage('patched', file.html, [edit]);
    const answer = await writeOne(context, file, 'Edit', html);
    // Looked up in the new text, so that an id added by this very edit is reported; without an
    // element or id the answer is an empty text.
    return context.json({ ok: true, ...answer, matched, elementId: openSource(html).find(edit.target)?.id ?? '' });
  });

  on('wrap-elements', async (context, file) => {
    // `loose` keeps the keys not named here. Without it `bbox` and `rebases` would be stripped,
    // and the second check, which has its own message for bad numbers, would fail each time.
    const body = z.object({ targets: z.array(elementTarget).min(1), groupId: z.string().min(1) }).loose();
    const { targets, groupId, ...rest } = await readBody(context, body, 'targets and groupId required');
    const numbers = z.object({
      bbox: z.object({ left: finite, top: finite, width: finite, height: finite }),
      rebases: z.array(z.object({ target: elementTarget, left: finite, top: finite, track: track.optional() })),
    });
    const read = numbers.safeParse(rest);
    if (!read.success) throw new Refused(400, 'bbox and rebase coordinates must be finite numbers');
    const { bbox, rebases } = read.data;
    const wrapped = wrapElements(file.html, {
      targets,
      groupId,
      bbox,
      rebases: rebases as Parameters<typeof wrapElements>[1]['rebases'],
    });
    if ('error' in wrapped) {
      // The status hangs on the exact wording from `wrapElements`: if that text changes, this case
      // falls to 400.
      const status = wrapped.error === 'grouped elements must share a single parent' ? 422 : 400;
      return context.json(
        { ok: false, changed: false, content: file.html, path: file.path, error: wrapped.error },
        status,
      );
    }
    return context.json({ ok: true, ...(await writeOne(context, file, 'Group', wrapped.html)), groupId });
  });

  on('unwrap-elements', async (context, file) => {
    const body = z.object({ target: elementTarget, childTracks: z.array(z.unknown()).optional() });
    // The children's tracks are let in unchecked here, so that a bad one gets the more exact
    // message below.
    const { target, childTracks = [] } = await readBody(context, body, 'target required');
    const tracks = z.array(z.object({ target: elementTarget.optional(), track })).safeParse(childTracks);
    if (!tracks.success) throw new Refused(400, 'childTracks track must be a finite integer');
    // Entries without a target had their track checked like the others, but cannot be assigned to
    // an element and are left out.
    const named = tracks.data.flatMap((child) => (child.target ? [{ target: child.target, track: child.track }] : []));
    const ungrouped = unwrapGroup(file.html, target, named);
    if (!ungrouped.unwrapped) return context.json({ ok: false, changed: false, content: file.html, path: file.path });
    return context.json({ ok: true, ...(await writeOne(context, file, 'Ungroup', ungrouped.html)) });
  });

  on('insert-composition', async (context, file) => {
    const body = z.object({
      sourcePath: z.string(),
      start: finite.min(0),
      track,
      expectedVersion: z.string().optional(),
    });
    const {
      sourcePath,
      start,
      track: wanted,
      expectedVersion,
    } = await readBody(context, body, 'sourcePath, start and track required');
    // Compared before the scene is looked at, so an outdated page is told as a conflict even if
    // the source path is wrong too.
    if (expectedVersion !== undefined && expectedVersion !== contentVersion(file.html))
      throw new Refused(409, `file conflict: ${file.path}`, {
        path: file.path,
        currentVersion: contentVersion(file.html),
      });
    const path = await checkPath(file.project, sourcePath, { mustExist: true });
    // Must come before the insertion, as a scene that leads back to this page would contain
    // itself. A `Refusal` is the caller's mistake and becomes a 400; other failures go on as they
    // are.
    await checkInsertionCycle(file.path, path, (scene) => readText(file.project, scene)).catch((failure: unknown) => {
      throw failure instanceof Refusal ? new Refused(400, failure.message) : failure;
    });
    const inserted = insertScene(file.html, {
      path,
      html: (await readText(file.project, path)) ?? '',
      start,
      track: wanted,
    });
    // The texts are judged only by `insertScene`; nothing has been written when it declines.
    if (!inserted) throw new Refused(400, 'both files must hold a composition');
    return context.json({
      ok: true,
      ...(await writeOne(context, file, 'Add scene', inserted.html)),
      hostId: inserted.hostId,
    });
  });

  on('probe-element', async (context, { html }) => {
    const { target } = await readBody(context, z.object({ target: elementTarget }), 'target required');
    return context.json({ exists: openSource(html).find(target) !== null });
  });

  on('probe-elements', async (context, { html }) => {
    const { targets } = await readBody(context, z.object({ targets: z.array(elementTarget) }), 'targets required');
    // Parsed once for all targets; the answers stand in the order of the targets.
    const source = openSource(html);
    return context.json({ exists: targets.map((target) => source.find(target) !== null) });
  });

  /** Elements of several files, all or none. */
  routes.post('/projects/:id/file-mutations/patch-element-batches', async (context) => {
    const project = await writableProjectOf(context, parts);
    const body = z.object({ batches: z.array(z.object({ sourceFile: z.string(), patches: z.array(patch) })).min(1) });
    const { batches } = await readBody(context, body, 'batches with sourceFile and patches required');
    const results: { sourceFile: string; path: string; before: string; after: string; matched: boolean[] }[] = [];
    // The whole loop runs before any write, so a bad path or value in the last batch leaves the
    // first file untouched.
    for (const { sourceFile, patches } of batches) {
      refuseUnsafe(patches as ElementPatch[]);
      // Existence is not asked for here, so a missing file can get its own 404 below. Each refusal
      // names the `sourceFile` as the caller wrote it.
      const path = await checkPath(project, sourceFile, { write: true }).catch(() => undefined);
      if (path === undefined) throw new Refused(403, 'forbidden', { sourceFile });
      // Two batches for one file would both start from the same old text, and the second would
      // lose the edits of the first. The checked path is compared, not the name as written.
      if (results.some((other) => other.path === path)) throw new Refused(400, 'duplicate', { sourceFile });
      const before = await readText(project, path);
      if (before === null) throw new Refused(404, 'not-found', { sourceFile });
      const { html, matched } = await readPage('patched', before, patches as ElementPatch[]);
      results.push({ sourceFile, path, before, after: html, matched });
    }
    // One unmatched target in any file holds back all of them. The answer then gives `before` as
    // `after` too, while `matched` tells which targets failed.
    if (!results.every(({ matched }) => matched.every(Boolean))) {
      const files = results.map(({ sourceFile, before, matched }) => ({
        sourceFile,
        changed: false,
        matched,
        before,
        after: before,
      }));
      return context.json({ durable: false, files });
    }
    const { files: written, entryId } = await write(context, project, 'Edit', results);
    // Relies on the writer answering in the order of `results`. The inner `path` is dropped, as
    // the caller knows the file by its `sourceFile`.
    const files = results.map(({ path: _, ...result }, at) => {
      const { changed, version, backupPath } = written[at]!;
      return { ...result, changed, version, ...(backupPath && { backupPath }) };
    });
    return context.json({ durable: true, entryId, files });
  });

  /** Cuts clips of several files at once, as one step. */
  routes.post('/projects/:id/file-mutations/split-batch', async (context) => {
    const project = await writableProjectOf(context, parts);
    const cut = z.object({
      target: elementTarget,
      splitTime: finite,
      newId: z.string().min(1),
      elementStart: finite.optional(),
      elementDuration: finite.optional(),
    });
    // Unlike in the single-file routes, the version is required here for each file.
    const body = z.object({
      files: z.array(z.object({ path: z.string(), expectedVersion: z.string(), targets: z.array(cut).min(1) })).min(1),
    });
    const { files } = await readBody(context, body, 'files with path, targets and expectedVersion required');
    const results = [];
    for (const { path: named, expectedVersion, targets } of files) {
      const path = await checkPath(project, named, { mustExist: true, write: true });
      const before = (await readText(project, path)) ?? '';
      // A conflict in any file ends the request before the write, with the cuts already worked out
      // thrown away.
      if (contentVersion(before) !== expectedVersion) throw new Refused(409, `file conflict: ${path}`, { path });
      let after = before;
      let splitCount = 0;
      const skippedSelectors: string[] = [];
      // Each cut starts from the text the one before it left, so their order matters and all must
      // go through `after`. A target that cannot be cut is passed over: with three targets and one
      // such, `splitCount` is 2.
      for (const wanted of targets) {
        const done = cutElement(after, wanted as Parameters<typeof cutElement>[1]);
        if (!done) continue;
        after = done.html;
        splitCount++;
        skippedSelectors.push(...done.skippedSelectors);
      }
      results.push({ path, before, after, splitCount, skippedSelectors });
    }
    // A file in which nothing was cut goes along too, with `after` equal to `before`, so that
    // `written` matches `results` index by index.
    const { files: written, entryId } = await write(context, project, 'Split', results);
    return context.json({
      ok: true,
      entryId,
      files: results.map((result, at) => ({ ...result, version: written[at]!.version })),
    });
  });
}
