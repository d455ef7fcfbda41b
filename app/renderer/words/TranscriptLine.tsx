import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { TranscriptRow } from '@vantora/studio-contracts/words/transcriptList.ts';
import { useState } from 'react';
import { failureSentence } from '../frame/reports.ts';

const nameOf = (path: string) => path.split('/').at(-1)!;

/** How far a recording is from being written down, and what is in the way. */
export function TranscriptLine({ project, row }: { project: Folder; row: TranscriptRow }) {
  const [refusal, setRefusal] = useState<string>();
  const { src, state, reason, progress } = row;
  const share = progress?.totalBytes ? ` ${Math.floor((progress.receivedBytes / progress.totalBytes) * 100)}%` : '';
  const isWorking = state === 'queued' || state === 'running';
  async function ask() {
    setRefusal(undefined);
    try {
      const answer = await desktop.transcripts.readOne(project, src);
      if (answer.kind === 'unavailable') setRefusal(answer.reason);
    } catch (failure) {
      setRefusal(failureSentence(failure));
    }
  }
  return (
    <p role="status" className="m-0 flex flex-none items-baseline gap-2 px-3.5 pb-2 text-tool text-ink-2">
      {isWorking && <LiveDiamond />}
      <span className="min-w-0">
        <b className="font-medium text-ink">{nameOf(src)}</b>{' '}
        {isWorking
          ? `${state === 'queued' ? 'waits to be written down' : progress?.phase === 'download' ? `is fetched for that${share}` : 'is being written down'}…`
          : (refusal ?? reason ?? 'has not been written down.')}{' '}
        {!isWorking && <TextButton onClick={() => void ask()}>{reason ? 'Try again' : 'Write it down'}</TextButton>}
      </span>
    </p>
  );
}
