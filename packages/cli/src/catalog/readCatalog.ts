import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { join } from 'node:path';
import { z } from 'zod';

const item = z.looseObject({
  name: z.string().regex(/^[a-z][a-z\d-]*$/),
  title: z.string(),
  /** A block is a scene that a film mounts; a component is a piece to write into a page. */
  type: z.enum(['block', 'component']),
  description: z.string(),
  tags: z.array(z.string()),
  /** In the catalogue's folder, and at the same paths in a project. The first is the item itself. */
  files: z.array(z.string()).min(1),
});

export type CatalogItem = z.infer<typeof item>;

/** The ready-made pieces that come with the app. */
export async function readCatalog(env = process.env): Promise<{ folder: string; items: CatalogItem[] }> {
  const folder = join(env.VANTORA_RESOURCES ?? '', 'catalog');
  try {
    return { folder, items: z.array(item).parse(JSON.parse(String(await readInside(folder, 'catalog.json')))) };
  } catch (cause) {
    throw new Refusal(`The registry could not be read from ${folder}. Install Vantora anew.`, { cause });
  }
}
