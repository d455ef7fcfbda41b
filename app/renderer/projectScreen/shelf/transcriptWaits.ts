/*
 * Turns the transcript rows of a project into short texts about what is still on its way, keyed by
 * recording. The hook reads the whole list at the start and again whenever a change is told for
 * its project; rows that are ready or otherwise not waiting drop out of the map.
 */
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptProgress, TranscriptRow } from '@vantora/studio-contracts/words/transcriptList.ts';
import { useEffect, useState } from 'react';
import { noteError } from '../../frame/reports.ts';

export interface TranscriptWait {
  at: 'model' | 'running' | 'queued';
  words: string;
  brief: string;
  title?: string;
}

const megabytes = (bytes: number) => Math.round(bytes / 1_048_576);

/** How far the words of a recording are; nothing where none are on their way. */
export function transcriptWait({ progress, state }: Pick<TranscriptRow, 'progress' | 'state'>): TranscriptWait | null {
  if (state !== 'queued' && state !== 'running') return null;
  // A download goes before the row's state, even 'running'. A total of null or 0 is passed over,
  // so the share never divides by zero.
  if (progress?.phase === 'download' && progress.totalBytes) return modelWait(progress, progress.totalBytes);
  return state === 'running'
    ? { at: 'running', words: 'Transcribing', brief: 'Transcribing' }
    : { at: 'queued', words: 'Waiting to transcribe', brief: 'Waiting' };
}

function modelWait({ receivedBytes }: TranscriptProgress, total: number): TranscriptWait {
  // Rounded down, so that 100% appears only once all bytes are there.
  const share = `${Math.floor((receivedBytes / total) * 100)}%`;
  return {
    at: 'model',
    words: `Preparing transcript · ${share}`,
    brief: `Preparing ${share}`,
    title: `Getting the transcription model, ${megabytes(receivedBytes)} of ${megabytes(total)} MB`,
  };
}

/** By the recording. */
export function useTranscriptWaits(project: Folder): ReadonlyMap<ProjectPath, TranscriptWait> {
  const [waits, setWaits] = useState<ReadonlyMap<ProjectPath, TranscriptWait>>(new Map());
  useEffect(() => {
    let isOver = false;
    const read = () =>
      desktop.transcripts.list(project).then(
        (rows) => {
          const waiting = rows.flatMap((row) => {
            const wait = transcriptWait(row);
            return wait ? [[row.src, wait] as const] : [];
          });
          // With nothing waiting before or now, the old map is returned and React need not render;
          // a new empty one would count as a change.
          if (!isOver) setWaits((before) => (before.size + waiting.length === 0 ? before : new Map(waiting)));
        },
        (failure: unknown) => noteError(failure, 'shelf'),
      );
    void read();
    const deaf = desktop.transcripts.onChanged(({ projectPath }) => projectPath === project && void read());
    // An answer that comes after this is ignored, so a former project's rows cannot overwrite
    // those of the next.
    return () => {
      isOver = true;
      deaf();
    };
  }, [project]);
  return waits;
}
