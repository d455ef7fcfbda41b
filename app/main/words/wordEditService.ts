import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { readWords } from '@vantora/words/edits/readWords.ts';
import { createWordEdits } from '@vantora/words/edits/wordEdits.ts';
import { createRecordingPeaks } from '@vantora/words/sound/levelBins.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/** Edits by words, for the pages and for agents. */
export const wordEditsOf = oncePerApp((_host: Pick<Host, 'paths'>) => {
  const peaksOf = createRecordingPeaks();
  const levelsOf = async (project: Folder, recording: ProjectPath) =>
    peaksOf([await insideProject(project, recording)]);
  return { ...createWordEdits({ wordsOf: readWords, levelsOf }), wordsOf: readWords };
});
