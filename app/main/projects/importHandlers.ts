/*
 * Answers the pages' calls that bring folders from elsewhere into the project list, take such an
 * import back, draw a picture of a path or tell what lies there. Paths for an import or a picture
 * first go through readHandedPaths together with the call's event; pathKind skips that and only
 * looks. A single import lets its failure reach the caller, while the import of several runs the
 * same function folder by folder and turns failures into entries of its answer.
 */
import type { projectsBridge } from '@vantora/studio-contracts/bridge/areas/projects.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { ImportProgress } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { inStep } from '@vantora/system/reports/inStep.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readHandedPaths } from '@vantora/projects/handedPaths.ts';
import { tilePicture } from '@vantora/projects/pictures/tilePicture.ts';
import { stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import type { Host } from '../host.ts';
import type { ProjectService } from './projectService.ts';

type ImportHandlers = Pick<
  Handlers<typeof projectsBridge>,
  'projects:importFolder' | 'projects:importFolders' | 'projects:undoImport' | 'projects:pathKind' | 'projects:picture'
>;

/** Projects that lie elsewhere on this computer. */
export function buildImportHandlers({ imports }: ProjectService, { emit }: Pick<Host, 'emit'>): ImportHandlers {
  async function importOne(event: CallEvent, folder: unknown, only?: string[]) {
    const [path] = readHandedPaths([folder], event);
    const result = await imports.importFolder(path!, only);
    // An import that brought nothing in leaves the list as it was, so pages are not told to read
    // it again.
    if (result.imported.length) emit('projects:changed', null);
    return result;
  }

  return {
    'projects:importFolder': importOne,
    async 'projects:importFolders'(event, folders) {
      if (!Array.isArray(folders)) throw new Refusal('Choose one or more folders to import.');
      const all: ImportProgress[] = [];
      // One after another, so answers and progress events keep the order given: if the first of
      // two folders fails, the answer is [{ sourcePath, error }, { sourcePath, result }].
      for (const sourcePath of folders) {
        const progress = await inStep('projects:importFolder', () => importOne(event, sourcePath)).then(
          (result): ImportProgress => ({ sourcePath, result }),
          (failure: unknown): ImportProgress => {
            // A Refusal is meant for the person and is only passed on; other failures are noted as
            // well. Neither ends the loop.
            if (!(failure instanceof Refusal)) noteError(failure, 'importFolder');
            return { sourcePath, error: failure instanceof Error ? failure.message : String(failure) };
          },
        );
        all.push(progress);
        emit('projects:importProgress', progress);
      }
      return all;
    },
    async 'projects:undoImport'(_event, importIds) {
      // Pages hear of a change even when the undo fails, and the failure still reaches the caller.
      return imports.undoImport(importIds).finally(() => emit('projects:changed', null));
    },
    'projects:picture': (event, path) => tilePicture(readHandedPaths([path], event)[0]!, event.signal),
    /** Only tells what is there: naming a path hands nothing over. */
    async 'projects:pathKind'(_event, path) {
      if (typeof path !== 'string' || !isAbsolute(path)) throw new Refusal('Choose a file or folder on this computer.');
      // Whatever makes stat fail counts as gone, not only a missing file.
      const facts = await stat(path).catch(() => undefined);
      return { kind: facts ? (facts.isDirectory() ? 'folder' : 'file') : 'gone', path };
    },
  };
}
