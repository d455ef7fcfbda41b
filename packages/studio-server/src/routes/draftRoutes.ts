/*
 * Keeps unsaved texts on the disk beside their project, and the values tried out in the preview.
 * Reading, storing and removing a draft share one lookup that turns the request into a project
 * folder and a file name, so all three meet at the same file. A draft's shape is checked both when
 * it arrives and when it is read back.
 */
import {
  insideProject,
  mkdirInside,
  readInside,
  removeInside,
  writeJsonInside,
} from '@vantora/system/files/insideProject.ts';
import type { Context, Hono } from 'hono';
import { createHash } from 'node:crypto';
import { z } from 'zod';
import { sideFolder } from '../files/projectFiles.ts';
import type { StudioParts } from './parts.ts';
import { projectOf, readBody, Refused, restOfPath } from './projectRequest.ts';

const folder = `${sideFolder}/drafts`;

/** A text that somebody has begun to change and not saved, with the version of the file that it began from. */
const draft = z.object({ content: z.string(), version: z.string().optional() });
const storedDraft = draft.extend({ createdAt: z.number() });

/**
 * Replaces whatever failure it catches, so each of them is answered with 409.
 */
const notAFolder = () => {
  throw new Refused(409, 'not a folder');
};

/** Unsaved texts outlive the page in which they were typed. */
export function installDraftRoutes(routes: Hono, parts: StudioParts): void {
  async function find(context: Context) {
    const { dir } = await projectOf(context, parts);
    const path = restOfPath(context, 'drafts');
    if (path === '' || path.includes('\0')) throw new Refused(400, 'bad path');
    await insideProject(dir, folder).catch(notAFolder);
    // The hash puts every draft flat into one folder: `scenes/a.html` becomes 64 hex digits and
    // `.json`, without its slash and whatever its length.
    const file = `${folder}/${createHash('sha256').update(path).digest('hex')}.json`;
    return { dir, file };
  }
  routes.get('/projects/:id/drafts/*', async (context) => {
    const { dir, file } = await find(context);
    // A draft that is absent, is no JSON or has another shape ends as `null` in the answer, not as
    // an error.
    const stored = await readInside(dir, file)
      .then((bytes) => storedDraft.safeParse(JSON.parse(bytes.toString('utf8'))))
      .catch(() => undefined);
    return context.json({ draft: stored?.data ?? null });
  });

  routes.put('/projects/:id/drafts/*', async (context) => {
    const { dir, file } = await find(context);
    const checked = await readBody(context, draft, 'invalid draft');
    await mkdirInside(dir, folder).catch(notAFolder);
    // `createdAt` comes after the spread, so the server's clock decides it. The mode lets only the
    // owner read and write the file.
    await writeJsonInside(dir, file, { ...checked, createdAt: Date.now() }, { mode: 0o600 });
    return context.json({ ok: true });
  });

  /** Values that the person has tried out in the preview, for a render by command. */
  routes.put('/projects/:id/render-variables', async (context) => {
    const { dir } = await projectOf(context, parts);
    const values = await readBody(context, z.record(z.string(), z.unknown()), 'values must be a JSON object');
    await mkdirInside(dir, sideFolder).catch(notAFolder);
    await writeJsonInside(dir, `${sideFolder}/render-variables.json`, values);
    return context.json({ ok: true });
  });

  routes.delete('/projects/:id/drafts/*', async (context) => {
    const { dir, file } = await find(context);
    await removeInside(dir, file).catch(notAFolder);
    return context.json({ ok: true });
  });
}
