/*
 * Keeps the latest selection of each project in a map that the caller hands in, and lets clients
 * read, replace or clear it. A PUT is checked in full before the map changes, so a refused one
 * leaves the earlier selection in place. Both routes find the project first and use its own id as
 * the key.
 */
import type { Hono } from 'hono';
import { z } from 'zod';
import type { StudioParts } from './parts.ts';
import { projectOf, Refused } from './projectRequest.ts';

const texts = z.record(z.string(), z.string());

/** What the person has selected on the stage, as agents and other clients read it. */
const selectionRecord = z.object({
  schemaVersion: z.literal(1),
  projectId: z.string(),
  compositionPath: z.string(),
  sourceFile: z.string(),
  currentTime: z.number().min(0),
  target: z.object({
    id: z.string().nullish(),
    vnaId: z.string().nullish(),
    selector: z.string().nullish(),
    selectorIndex: z.number().int().min(0).nullish(),
  }),
  label: z.string(),
  tagName: z.string(),
  boundingBox: z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() }),
  textContent: z.string().nullable(),
  dataAttributes: texts,
  inlineStyles: texts,
  computedStyles: texts,
  textFields: z.array(
    z.object({ key: z.string(), label: z.string(), value: z.string(), tagName: z.string(), source: z.string() }),
  ),
  capabilities: z.record(z.string(), z.unknown()),
  thumbnailUrl: z.string(),
});

/** By the project's id. */
export type Selections = Map<string, { selection: z.infer<typeof selectionRecord>; updatedAt: string }>;

export function installSelectionRoutes(
  routes: Hono,
  { selections, ...parts }: StudioParts & { selections: Selections },
): void {
  // One shape for no selection, given both to a reader who finds none and to a client that has
  // just cleared it.
  const nothing = { selection: null, updatedAt: null };

  routes.get('/projects/:id/selection', async (context) => {
    const { id } = await projectOf(context, parts);
    return context.json(selections.get(id) ?? nothing);
  });

  routes.put('/projects/:id/selection', async (context) => {
    const { id } = await projectOf(context, parts);
    const body: unknown = await context.req.json().catch(() => {
      throw new Refused(400, 'invalid json');
    });
    // A missing `selection` is a mistake, while an explicit null below means that the selection is
    // to be cleared.
    if (typeof body !== 'object' || body === null || !('selection' in body))
      throw new Refused(400, 'missing selection');
    if (body.selection === null) {
      selections.delete(id);
      return context.json({ ok: true, ...nothing });
    }
    const read = selectionRecord.safeParse(body.selection);
    if (!read.success) throw new Refused(400, 'invalid selection');
    // The project's id replaces whatever `projectId` the client sent, so a record cannot name
    // another project than the one it is stored under.
    const stored = { selection: { ...read.data, projectId: id }, updatedAt: new Date().toISOString() };
    selections.set(id, stored);
    return context.json({ ok: true, ...stored });
  });
}
