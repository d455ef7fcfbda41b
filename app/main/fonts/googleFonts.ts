import { createGoogleCatalogue } from '@vantora/studio-server/fonts/googleCatalogue.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/** The Google Fonts that the app knows. */
export const googleFontsOf = oncePerApp((host: Host) =>
  createGoogleCatalogue(join(host.paths.resources, 'google-fonts')),
);
