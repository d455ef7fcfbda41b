import { createFaceEngine } from '@vantora/footage/faces/faceEngine.ts';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/** What works on footage: who is seen in it, and where its working copies lie. */
export const footageOf = oncePerApp((host: Host) => {
  const faces = createFaceEngine(fileURLToPath(new URL('faces.process.mjs', import.meta.url)));
  host.quit.step('work', 'faces', faces.end);
  return { lookAt: faces.lookAt, copies: join(host.paths.data, 'footage-copies') };
});
