import { ChangeRow } from '@vantora/kit/pieces/ChangeRow.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { tookWords } from '../model/durationWords.ts';
import { FILM_PAGE, isPage } from '../model/fileWords.ts';
import type { RunChange } from '../model/runChanges.ts';
import { useChatPlace } from '../reply/ReplyContext.ts';
import { useStepStill } from './useStepStill.ts';

/** Pressing it takes the film there. */
export function ChangeLine({ job, change }: { job: AgentJob; change: RunChange }) {
  const { at, detail, path, title } = change;
  const { fileAddress, onSeek } = useChatPlace();
  const clip = useStudio(({ elements }) =>
    elements.find(({ compositionSrc, src }) => compositionSrc === path || src === path),
  );
  const start = clip?.start ?? (path === FILM_PAGE ? 0 : undefined);
  // A moment in: scenes often begin with an entrance.
  const shownAt = isPage(path) && start !== undefined ? start + (clip?.duration ?? 4) / 2 : undefined;
  const { place, still } = useStepStill(job, shownAt);
  const picture = kindOf(path) === 'image' ? fileAddress(path) : still;
  return (
    <div ref={place} data-change-file={path}>
      <ChangeRow
        picture={picture}
        title={title}
        detail={detail}
        time={at === undefined ? undefined : tookWords(at - (job.ranAt ?? job.startedAt))}
        onPress={start === undefined ? undefined : () => onSeek(start)}
      />
    </div>
  );
}
