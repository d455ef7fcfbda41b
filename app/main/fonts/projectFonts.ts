import { createProjectFonts } from '@vantora/studio-server/fonts/projectFonts.ts';
import { request } from '@vantora/system/http/request.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';
import { googleFontsOf } from './googleFonts.ts';

/** Fonts on their way into projects and brand kits. */
export const projectFontsOf = oncePerApp((host: Host) =>
  createProjectFonts({
    catalogue: googleFontsOf(host),
    writes: studioOf(host).writes,
    cacheFolder: join(host.paths.data, 'fonts'),
    fetch: request as unknown as typeof globalThis.fetch, // the same, through the person's proxy
  }),
);
