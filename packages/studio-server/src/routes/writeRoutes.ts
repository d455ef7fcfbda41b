/*
 * Takes a POST of file texts for one project, checks the project, the body and the paths in that
 * order, and hands the lot to parts.writes in one call, whose answer becomes the response.
 */
import type { FileWrite } from '@vantora/studio-contracts/history/write.ts';
import type { Hono } from 'hono';
import { z } from 'zod';
import type { StudioParts } from './parts.ts';
import { checkPath, readBody, Refused, stepInfo, tokenOf, writableProjectOf } from './projectRequest.ts';

const version = z.string().regex(/^"[^"]*"$/);
const file = z.object({ path: z.string(), after: z.string().nullable() });
/**
 * A file with both before and version matches the first form, and zod drops the unknown version
 * key.
 */
const writeRequest = stepInfo.extend({
  files: z.array(z.union([file.extend({ before: z.string().nullable() }), file.extend({ version })])).min(1),
});

export function installWriteRoutes(routes: Hono, parts: StudioParts): void {
  /** The one guarded write of texts: all files or none, one step. */
  routes.post('/projects/:id/write', async (context) => {
    const project = await writableProjectOf(context, parts);
    const { files, ...info } = await readBody(context, writeRequest, 'label and files with before, after required');
    const writes: FileWrite[] = [];
    for (const write of files) writes.push({ ...write, path: await checkPath(project, write.path, { write: true }) });
    // Counts the paths that checkPath returned, not those that were sent.
    if (new Set(writes.map(({ path }) => path)).size < writes.length) throw new Refused(400, 'duplicate');
    const answer = await parts.writes.write(project.dir, info, writes, tokenOf(context));
    return context.json(answer, answer.ok ? 200 : 409);
  });
}
