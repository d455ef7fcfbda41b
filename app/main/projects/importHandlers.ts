import type { projectsBridge } from '@vantora/studio-contracts/bridge/areas/projects.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { ImportProgress } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import type { Host } from '../start/host.ts';
import { readHandedPaths } from './handedPaths.ts';
import type { ProjectService } from './projectService.ts';

type ImportHandlers = Pick<
  Handlers<typeof projectsBridge>,
  'projects:importFolder' | 'projects:importFolders' | 'projects:undoImport' | 'projects:pathKind'
>;

/** Projects that lie elsewhere on this computer. */
export function buildImportHandlers({ imports }: ProjectService, { emit }: Pick<Host, 'emit'>): ImportHandlers {
  async function importOne(event: CallEvent, folder: unknown, only?: string[]) {
    const [path] = readHandedPaths([folder], event);
    const result = await imports.importFolder(path!, only);
    if (result.imported.length) emit('projects:changed', null);
    return result;
  }

  return {
    'projects:importFolder': importOne,
    async 'projects:importFolders'(event, folders) {
      const all: ImportProgress[] = [];
      for (const sourcePath of folders) {
        const progress = await importOne(event, sourcePath).then(
          (result): ImportProgress => ({ sourcePath, result }),
          (failure: unknown): ImportProgress => {
            if (!(failure instanceof Refusal)) throw failure;
            return { sourcePath, error: failure.message };
          },
        );
        all.push(progress);
        emit('projects:importProgress', progress);
      }
      return all;
    },
    async 'projects:undoImport'(_event, importIds) {
      const answer = await imports.undoImport(importIds);
      emit('projects:changed', null);
      return answer;
    },
    /** Only tells what is there: naming a path hands nothing over. */
    async 'projects:pathKind'(_event, path) {
      if (typeof path !== 'string' || !isAbsolute(path)) throw new Refusal('Choose a file or folder on this computer.');
      const facts = await stat(path).catch(() => undefined);
      return { kind: facts ? (facts.isDirectory() ? 'folder' : 'file') : 'gone', path };
    },
  };
}
