import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Hono } from 'hono';
import { z } from 'zod';
import type { StudioParts } from './parts.ts';
import { readBody, Refused, writableProjectOf } from './projectRequest.ts';

export interface Registry {
  list: () => Promise<unknown>;
  /** Brings a block into the project, as a step of its history. */
  install: (project: Folder, block: string) => Promise<Record<string, unknown>>;
}

export interface RegistryRouteParts extends StudioParts {
  /** Nothing where this program has no catalogue. */
  registry: () => Registry | undefined;
}

/** Blocks of the catalogue, for agents and other programs. */
export function installRegistryRoutes(routes: Hono, parts: RegistryRouteParts): void {
  routes.get('/registry/blocks', async (context) => {
    const registry = parts.registry();
    if (!registry) throw new Refused(501, 'Registry not available');
    return context.json(await registry.list());
  });

  routes.post('/projects/:id/registry/install', async (context) => {
    const registry = parts.registry();
    if (!registry) throw new Refused(501, 'Installing catalog items needs vantora preview');
    if (!(await parts.findProject(context.req.param('id')))) throw new Refused(404, 'Project not found');
    const project = await writableProjectOf(context, parts);
    const { blockName } = await readBody(context, z.object({ blockName: z.string().min(1) }), 'blockName is required');
    try {
      return context.json(await registry.install(project.dir, blockName));
    } catch (failure) {
      await writableProjectOf(context, parts); // it may be held by now
      if (failure instanceof Refusal) throw new Refused(500, failure.message);
      parts.onError(failure);
      throw new Refused(500, 'Install failed');
    }
  });
}
