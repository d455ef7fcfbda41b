/*
 * Reads a project's files as text, and creates, deletes, moves, copies and uploads them. A route
 * that changes something first checks project and path, then hands the work as a function to
 * `writes.change`, with a label for the step, the paths it touches and the request's token. What
 * was true during the checks may have changed when that function runs, so some of them look again
 * or refuse to overwrite. Refusals are thrown as `Refused` with their status.
 */
import type { ProjectAnswer } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { TEXT_FILE_BYTES } from '@vantora/core/limits.ts';
import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { contentVersion } from '@vantora/system/files/contentVersion.ts';
import { openInside, removeInside, replaceUnder, writeInside } from '@vantora/system/files/insideProject.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import type { Hono } from 'hono';
import { copyFile, lstat } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { backupBeforeChange } from '../files/backups.ts';
import { freeNames } from '../files/freeNames.ts';
import { moveFile, planMove, type MovePlan } from '../files/moveFile.ts';
import { isProtected, listPaths } from '../files/projectFiles.ts';
import { placeUpload, receiveUpload } from '../files/uploads.ts';
import type { StudioParts } from './parts.ts';
import {
  checkPath,
  notFound,
  projectOf,
  readBody,
  readStep,
  Refused,
  restOfPath,
  tokenOf,
  writableProjectOf,
} from './projectRequest.ts';

/**
 * How many bytes from the start are searched for a zero, which marks a file as binary.
 */
const zeroWithin = 8192;
const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/**
 * Turns just these two codes into a 409 and throws any other failure on unchanged. Since it never
 * returns, a `catch` with it leaves the type of the result as it was.
 */
const unlessTaken = (failure: unknown): never => {
  if (codeOf(failure) === 'EEXIST' || codeOf(failure) === 'ENOTEMPTY') throw new Refused(409, 'already exists');
  throw failure;
};

/** An unpaired half of a character is lost on the way to the disk. */
const isName = (path: string) => path !== '' && !path.includes('\0') && !/\p{Surrogate}/u.test(path);

export function installFileRoutes(routes: Hono, parts: StudioParts): void {
  const { writes } = parts;

  routes.get('/projects/:id/files/*', async (context) => {
    const project = await projectOf(context, parts);
    const filename = await checkPath(project, restOfPath(context, 'files'));
    // A folder and a file without access get answers of their own; any other failure counts as a
    // missing file.
    const file = await openInside(project.dir, filename).catch((failure: unknown) => {
      if (codeOf(failure) === 'EISDIR') throw notFound('not_a_file');
      if (codeOf(failure) === 'EACCES' || codeOf(failure) === 'EPERM')
        throw new Refused(403, 'forbidden', { why: 'no_access' });
      return undefined;
    });
    // With `optional=1` a missing file is a normal answer with empty content, told from an empty
    // file by `missing`.
    if (!file) {
      if (context.req.query('optional') !== '1') throw notFound();
      return context.json({ filename, content: '', missing: true });
    }
    try {
      // The size is asked before reading, so a huge file is not loaded first. Both use the same
      // open handle and thus the same file.
      if ((await file.stat()).size > TEXT_FILE_BYTES)
        throw new Refused(413, 'too large to read as text', { why: 'too_large' });
      const bytes = await file.readFile();
      // Taken from the raw bytes, since decoding replaces invalid UTF-8 and would hide
      // differences.
      const version = contentVersion(bytes);
      const headers = { etag: version, 'cache-control': 'no-store' };
      // A zero at byte 100 refuses the file, one at byte 9000 does not. The refusal still carries
      // the version.
      if (bytes.subarray(0, zeroWithin).includes(0))
        return context.json({ error: 'not a text file', why: 'binary', version }, 415, headers);
      const content = bytes.toString('utf8');
      return context.json(
        { filename, content, version, missing: false } satisfies ProjectAnswer<'files'>,
        200,
        headers,
      );
    } finally {
      await file.close();
    }
  });

  routes.post('/projects/:id/files/*', async (context) => {
    const project = await writableProjectOf(context, parts);
    const path = await checkPath(project, restOfPath(context, 'files'), { write: true });
    const content = new Uint8Array(await context.req.arrayBuffer());
    const create = async () => ({
      result: await writeInside(project.dir, path, content, { exclusive: true }).catch(unlessTaken),
    });
    await writes.change(project.dir, readStep(context, `Add ${nameOf(path)}`), [path], create, tokenOf(context));
    return context.json({ ok: true, path }, 201);
  });

  routes.delete('/projects/:id/files/*', async (context) => {
    const project = await writableProjectOf(context, parts);
    const path = await checkPath(project, restOfPath(context, 'files'), { mustExist: true, write: true });
    // `lstat` does not follow links, so a link to a folder is handled as a single file.
    const isFolder = (await lstat(join(project.dir, path))).isDirectory();
    const files = isFolder ? await filesBelow(project.dir, path) : [path];
    // A single file is backed up before it is removed, and a failed backup stops the deletion. For
    // a folder no backup is made here and `backupPath` is `null`.
    const remove = async () => {
      const result = isFolder
        ? null
        : await backupBeforeChange(project.dir, path).catch((failure: Error) => {
            throw new Refused(500, `backup failed: ${failure.message}`);
          });
      await removeInside(project.dir, path);
      return { result };
    };
    const info = readStep(context, `Delete ${nameOf(path)}`);
    const { result: backupPath } = await writes.change(project.dir, info, files, remove, tokenOf(context));
    return context.json({ ok: true, backupPath });
  });

  /** Renames and moves; whatever names the file goes on finding it. */
  routes.patch('/projects/:id/files/*', async (context) => {
    const project = await writableProjectOf(context, parts);
    const from = await checkPath(project, restOfPath(context, 'files'), { mustExist: true, write: true });
    const { newPath } = await readBody(context, z.object({ newPath: z.string().refine(isName) }), 'newPath required');
    const to = await checkPath(project, newPath, { write: true });
    // A folder cannot move into itself: `a` to `a/b` is refused, while `a` to `ab` passes because
    // of the slash.
    if (to === from || to.startsWith(`${from}/`)) throw new Refused(409, 'already exists');
    // Called only for its refusal when the folder holds a protected file; the list itself is not
    // used.
    if ((await lstat(join(project.dir, from))).isDirectory()) await filesBelow(project.dir, from);
    const pathsOf = ({ files, texts }: MovePlan) => [...files.flat(), ...texts.keys()];
    // This first plan only tells `writes.change` which paths to expect; the move follows the
    // second one and reports that one's paths.
    const paths = pathsOf(await planMove(project.dir, from, to));
    const move = async () => {
      // Once more, in its turn: the writes that it has waited for may have changed the pages.
      const plan = await planMove(project.dir, from, to);
      await moveFile(project.dir, from, to, plan).catch(unlessTaken);
      await parts.onMoved?.(project.dir, from, to);
      return { result: [...plan.texts.keys()], paths: pathsOf(plan) };
    };
    const info = readStep(context, `Rename ${nameOf(from)} to ${nameOf(to)}`);
    const { result: updatedReferences } = await writes.change(project.dir, info, paths, move, tokenOf(context));
    return context.json({ ok: true, path: to, updatedReferences });
  });

  routes.post('/projects/:id/duplicate-file', async (context) => {
    const project = await writableProjectOf(context, parts);
    const { path: named } = await readBody(context, z.object({ path: z.string().refine(isName) }), 'path required');
    const source = await checkPath(project, named, { mustExist: true, write: true });
    // The name is chosen before the write has its turn. Should somebody take it meanwhile,
    // `exclusive` makes the copy fail with a 409 and not overwrite.
    const copy = await firstFree(project.dir, source);
    const write = async () => ({
      result: await replaceUnder(project.dir, copy, (temporary) => copyFile(join(project.dir, source), temporary), {
        exclusive: true,
      }).catch(unlessTaken),
    });
    await writes.change(project.dir, readStep(context, `Duplicate ${nameOf(source)}`), [copy], write, tokenOf(context));
    return context.json({ ok: true, path: copy }, 201);
  });

  routes.post('/projects/:id/upload', async (context) => {
    const project = await writableProjectOf(context, parts);
    const named = context.req.query('dir') ?? '';
    const folder = named === '' ? '' : await checkPath(project, named, { write: true });
    const { files, end } = await receiveUpload(project.dir, context.req.raw);
    // From here on `end` runs however the request turns out, also when the project is refused or
    // the placing fails.
    try {
      await writableProjectOf(context, parts); // it may be held by now
      const names = files.map(({ name }) => name);
      const label = names.length === 1 ? `Add ${names[0]}` : `Add ${names.length} files`;
      // The final names are known only after placing, so `change` is given an empty list and gets
      // the paths with the result.
      const place = async () => {
        const result = await placeUpload(project.dir, folder, files);
        return { result, paths: result.uploaded };
      };
      const { result } = await writes.change(project.dir, readStep(context, label), [], place, tokenOf(context));
      const { uploaded, skipped, invalid, unchecked } = result;
      // Not awaited, so the answer does not wait for work that goes on after the call.
      for (const path of uploaded.filter(isMedia)) parts.prepareMedia?.(project.dir, path);
      return context.json({ ok: true, files: uploaded, skipped, invalid, unchecked }, 201);
    } finally {
      await end();
    }
  });
}

/**
 * Lists all files below a folder, and refuses the whole folder if one of them is protected. The
 * slash in the prefix keeps `a` from taking in `ab/x.png`.
 */
async function filesBelow(project: string, folder: string): Promise<string[]> {
  const all = await listPaths(project, () => true);
  const inside = all.filter((path) => path.startsWith(`${folder}/`));
  if (inside.some(isProtected)) throw new Refused(403, 'forbidden', { why: 'protected_path' });
  return inside;
}

/**
 * Takes the first proposed name at which `lstat` finds nothing, so a broken link counts as taken
 * too. If the proposals run out, the answer is 409.
 */
async function firstFree(project: string, path: string): Promise<string> {
  for (const free of freeNames(path))
    if (free !== path && !(await lstat(join(project, free)).catch(() => undefined))) return free;
  throw new Refused(409, 'already exists');
}
