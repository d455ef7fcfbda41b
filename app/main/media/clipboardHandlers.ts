/*
 * Writes text to the clipboard and adds pasted files to a project in two calls. The first prepares
 * the paste; the second takes it up again by its token and the project's id, then imports its
 * paths.
 */
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { clipboardBridge } from '@vantora/studio-contracts/bridge/areas/clipboard.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Host } from '../host.ts';
import type { ProjectService } from '../projects/projectService.ts';
import { importPaths } from './importHandlers.ts';
import type { MediaService } from './mediaService.ts';
import type { ProjectPaste } from './projectPaste.ts';

/**
 * Picks just the members that the handlers use, so no more has to be supplied to build them.
 */
export interface ClipboardParts {
  projects: Pick<ProjectService, 'open'>;
  media: MediaService;
  paste: ProjectPaste;
  clipboard: Pick<Host['shell']['desktop']['clipboard'], 'writeText'>;
  heard: Host['mainWindow']['heard'];
}

export function buildClipboardHandlers({
  projects,
  media,
  paste,
  clipboard,
  heard,
}: ClipboardParts): Handlers<typeof clipboardBridge> {
  return {
    async 'clipboard:write'(_event, text) {
      await clipboard.writeText(text);
      return true;
    },
    'clipboard:preparePaste': () =>
      heard()
        .then(paste.prepare)
        .catch((cause: unknown) => {
          throw new Refusal('Could not read the clipboard.', { cause });
        }),
    async 'clipboard:importPaste'(event, folder, token, options) {
      const project = await projects.open.check(folder);
      const pasted = paste.take(token, projectIdOf(project));
      // Nothing was found for this token and project, so the person has to start over with a new
      // paste.
      if (!pasted) throw new Refusal('Paste again to add those files.');
      try {
        return await importPaths(media, event, project, pasted.paths, options);
      } catch (cause) {
        // A refusal says in its own sentence which file it was, and why.
        throw cause instanceof Refusal ? cause : new Error('Could not add the pasted files.', { cause });
      } finally {
        // Runs after a failed import too, so a paste is given up after one attempt.
        paste.forget(pasted);
      }
    },
  };
}
