import { type ProjectAnswer, projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { ImportOptions, ImportProgress, OneUndo } from '@vantora/studio-contracts/media/importRecords.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { progressNotice } from '../../frame/notices/noticeStore.ts';
import { studioJson } from '../../frame/project/studioJson.ts';

export interface Imported {
  files: ProjectPath[];
  /** Those whose content the project had: nothing was copied. */
  existing?: ProjectPath[];
  /** What could not be taken, in a sentence; empty when all could. */
  note: string;
}

/** What takes no longer needs no words. */
const quietMs = 600;

const stages: Record<ImportProgress['at'], (name: string) => string> = {
  waiting: (name) => `Waiting until ${name} is fully written`,
  converting: (name) => `Converting ${name}`,
  copying: (name) => `Importing ${name}`,
};

/**
 * Copies files into the project, as one step of the history. With `undo`, they join the edit that puts them into the
 * film. What takes longer is shown with its own Cancel; then no files come in.
 */
export async function importFiles(projectId: string, files: readonly File[], undo?: OneUndo): Promise<Imported> {
  const id = crypto.randomUUID();
  const stop = new AbortController();
  const project = await desktop.projects.pathOfId(projectId);
  let words = files.length === 1 ? `Importing ${files[0]!.name}` : `Importing ${files.length} files`;
  let notice: ReturnType<typeof progressNotice> | undefined;
  const cancel = () => {
    stop.abort();
    if (project) void desktop.assets.stopImport(project, id);
  };
  const timer = setTimeout(() => (notice = progressNotice('media', words, cancel)), quietMs);
  const off = desktop.assets.onImportProgress((progress) => {
    if (progress.id !== id) return;
    words = `${stages[progress.at](progress.name)} · ${Math.round(progress.done * 100)}%`;
    notice?.update(words);
  });
  try {
    const paths = await Promise.all(files.map((file) => desktop.assets.pathOf(file)));
    const onDisk = project !== null && paths.every((path) => path !== '');
    const options = { id, ...(undo && { undo }) };
    const answer = onDisk
      ? await desktop.assets.importDropped(project, paths, options)
      : await upload(projectId, files, options, stop.signal);
    const isUntold = files.length > 0 && answer.files.length + answer.notes.length === 0;
    const note = isUntold ? 'Nothing to add from that drop.' : answer.notes.join(' ');
    const existing = answer.files.filter((file) => file.existing).map(({ relPath }) => relPath);
    return { files: answer.files.map(({ relPath }) => relPath), existing, note };
  } catch (failure) {
    if (stop.signal.aborted) return { files: [], note: '' };
    throw failure;
  } finally {
    clearTimeout(timer);
    off();
    notice?.end();
  }
}

/** Files that this page alone can read: pasted pictures, and everything in a browser tab. */
async function upload(projectId: string, files: readonly File[], options: ImportOptions, signal: AbortSignal) {
  const form = new FormData();
  for (const file of files) form.append('file', file, file.name);
  const address = projectAddress(projectId, 'import', undefined, { options: JSON.stringify(options) });
  const answer = await fetch(address, { method: 'POST', body: form, signal });
  return studioJson<ProjectAnswer<'import'>>(answer, 'The files could not be added');
}
