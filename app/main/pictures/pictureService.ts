import { createPictureEngine } from '@vantora/pictures/engine/pictureEngine.ts';
import { createPictureModels } from '@vantora/pictures/pictureModels.ts';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/** What finds things on pictures; its process lives while somebody works on them. */
export const picturesOf = oncePerApp(({ paths, quit }: Host) => {
  const env = { ...process.env, VANTORA_RESOURCES: paths.resources };
  /** A developer's or a test's own engine, which needs no download. */
  const standIn = paths.packaged ? undefined : process.env.VNA_IMAGE_ENGINE_WORKER;
  const models = createPictureModels({ env, folder: join(paths.data, 'image-models'), isPlayed: Boolean(standIn) });
  const module = standIn || fileURLToPath(new URL('pictures.process.mjs', import.meta.url));
  const engine = createPictureEngine(module, models.places);
  quit.step('work', 'pictures', engine.end);
  return { engine, models };
});
