import { createMediaLibrary } from '@vantora/agent-runtime/media/mediaLibrary.ts';
import { join } from 'node:path';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../start/host.ts';
import { buildImportHandlers } from './importHandlers.ts';
import { buildClipboardHandlers } from './clipboardHandlers.ts';
import { createImportKeeper } from './keepImported.ts';
import { buildMediaHandlers } from './mediaHandlers.ts';
import { createMediaList } from './mediaList.ts';
import { mediaOf } from './mediaService.ts';
import { createProjectPaste } from './projectPaste.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildTextureHandlers } from './textureHandlers.ts';
import { installUploadRoute } from './uploadRoute.ts';

/** What films are made of: how it comes in, where it lies, and what becomes of it when it is gone. */
export function installMedia(host: Host): void {
  const parts = { projects: projectsOf(host), media: mediaOf(host) };
  const { media: facts, writes } = studioOf(host);
  const library = createMediaLibrary(join(host.paths.data, 'library'));
  const list = createMediaList({ media: facts, keptIn: join(host.paths.data, 'media-facts.json') });
  parts.media.onImported(createImportKeeper(library));
  host.handlers.add(buildImportHandlers(parts));
  host.handlers.add(buildMediaHandlers({ ...parts, library, list, writes }));
  host.handlers.add(buildTextureHandlers({ ...parts, writes, dataFolder: host.paths.data }));
  const { clipboard } = host.shell.desktop;
  const paste = createProjectPaste(clipboard.read);
  host.mainWindow.onInput(paste.hear);
  host.handlers.add(buildClipboardHandlers({ ...parts, paste, clipboard }));
  host.server.slot('mediaGuards', (routes) => installUploadRoute(routes, parts));
}
