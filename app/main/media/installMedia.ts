/*
 * Wires the media area into the app. The shared project and media services go into the handler
 * groups and into the routes, so that all of them work with the same library, list and running
 * imports. It also connects finished imports with the library and the window's key presses with
 * pasting.
 */
import { createPlayableCopies } from '@vantora/studio-server/media/playableCopies.ts';
import { createImportKeeper } from '@vantora/media/keepImported.ts';
import { join } from 'node:path';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildClipboardHandlers } from './clipboardHandlers.ts';
import { buildImportHandlers } from './importHandlers.ts';
import { installLibraryRoutes } from './libraryRoutes.ts';
import { buildMediaHandlers } from './mediaHandlers.ts';
import { mediaOf } from './mediaService.ts';
import { createProjectPaste } from './projectPaste.ts';
import { buildTextureHandlers } from './textureHandlers.ts';
import { installUploadRoute } from './uploadRoute.ts';

/** What films are made of: how it comes in, where it lies, and what becomes of it when it is gone. */
export function installMedia(host: Host): void {
  const { cleanup, files, handlers, mainWindow, paths, server } = host;
  const parts = { projects: projectsOf(host), media: mediaOf(host) };
  const { media: facts, writes, assertProjectWritable } = studioOf(host);

  // Must be the folder that the media service gives its library: the routes join the library's
  // cached paths to this one.
  const libraryFolder = join(paths.data, 'library');
  const { library } = parts.media;
  // A failed copy is only logged; no request is open that could be told.
  const onError = (failure: unknown) => host.log(`[library] copy failed: ${(failure as Error).message}`);
  const copies = createPlayableCopies({ factsOf: facts.factsOf, onError });
  cleanup.add(copies.end);
  // Called after each import that succeeds, with the project and the answer.
  parts.media.onImported(createImportKeeper(library));

  const { clipboard } = host.shell.desktop;
  const paste = createProjectPaste(clipboard.read, mainWindow.shown.get);
  // A paste press counts only while the person stays in the window. Losing focus or the page ends
  // it, so that an old press cannot release the clipboard later.
  mainWindow.onInput(paste.hear);
  mainWindow.onBlur(paste.end);
  mainWindow.onPageGone(paste.end);

  handlers.add(buildImportHandlers(parts));
  handlers.add(buildMediaHandlers({ ...parts, library, writes, assertProjectWritable }));
  handlers.add(buildTextureHandlers({ ...parts, writes, assertProjectWritable, dataFolder: paths.data }));
  handlers.add(buildClipboardHandlers({ ...parts, paste, clipboard, heard: mainWindow.heard }));
  // The routes are added when the server fills this slot, not at once.
  server.slot('mediaGuards', (routes) => {
    installUploadRoute(routes, parts);
    installLibraryRoutes(routes, { library, folder: libraryFolder, files, media: facts, copies, onError });
  });
}
