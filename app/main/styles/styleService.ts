/*
 * Makes the style library and the extraction runs once per app, in two separate folders under the
 * app's data, with the runs given the library.
 */
import { sessionFoldersOf } from '@vantora/runs/sessions/sessionFiles.ts';
import { createStyleLibrary } from '@vantora/styles/styleLibrary.ts';
import { createStyleRuns } from '@vantora/styles/styleRuns.ts';
import { join } from 'node:path';
import { agentsOf } from '../agents/agentService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/** The looks that the person has saved, and the taking of new ones. */
export const stylesOf = oncePerApp((host: Host) => {
  const library = createStyleLibrary(join(host.paths.data, 'styles'));
  const runs = createStyleRuns({
    library,
    folder: join(host.paths.data, 'style-extractions'),
    // A function, so the agent's environment is looked up when the folders are asked for and not
    // while the service is built.
    sessionFolders: async () => sessionFoldersOf(await agentsOf(host).envOf('claude')),
    publish: (progress) => host.emit('styles:progress', progress),
  });
  return { library, runs };
});
