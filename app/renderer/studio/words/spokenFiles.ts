/*
 * Keeps a shared set of one project's recordings that have readable words, and reads it anew
 * whenever the app reports a change in that project. Of overlapping reads only the newest may
 * write.
 */
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { noteError } from '../../frame/reports.ts';

/** Recordings of the open film whose words are known. */
export const useSpokenFiles = create<{ files: ReadonlySet<ProjectPath> }>(() => ({ files: new Set() }));

/** Returns its stop. */
export function followSpokenFiles(project: Folder): () => void {
  let newest = 0;
  const read = async () => {
    const own = (newest += 1);
    const rows = await desktop.transcripts.list(project).catch((failure: unknown) => {
      noteError(failure, 'spokenFiles');
      return [];
    });
    if (own !== newest) return;
    const files = rows.filter(({ readable, silent }) => readable && !silent).map(({ src }) => src);
    useSpokenFiles.setState({ files: new Set(files) });
  };
  void read();
  const deaf = desktop.transcripts.onChanged(({ projectPath }) => projectPath === project && void read());
  return () => {
    // No read under way holds this number, so a late answer cannot refill the set that is emptied
    // below.
    newest = Infinity;
    deaf();
    useSpokenFiles.setState({ files: new Set() });
  };
}
