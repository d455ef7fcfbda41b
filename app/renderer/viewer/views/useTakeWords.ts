import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import type { TranscriptRow } from '@vantora/studio-contracts/words/transcriptList.ts';
import { useEffect, useState } from 'react';
import { noteError } from '../../frame/reports.ts';

export interface Said {
  /** None: the project has no such recording. */
  row: TranscriptRow | undefined;
  words: readonly TranscriptWord[];
}

/** What is said in a recording, as far as it has been written down; nothing until the first answer. */
export function useTakeWords(project: Folder, path: ProjectPath): Said | undefined {
  const [said, setSaid] = useState<Said>();
  useEffect(() => {
    let isOver = false;
    async function read() {
      try {
        const row = (await desktop.transcripts.list(project)).find(({ src }) => src === path);
        const words = row?.readable ? ((await desktop.transcripts.words(project, path))?.words ?? []) : [];
        if (!isOver) setSaid({ row, words });
      } catch (failure) {
        noteError(failure, 'viewer');
      }
    }
    void read();
    const stop = desktop.transcripts.onChanged(({ projectPath }) => projectPath === project && void read());
    return () => {
      isOver = true;
      stop();
    };
  }, [project, path]);
  return said;
}
