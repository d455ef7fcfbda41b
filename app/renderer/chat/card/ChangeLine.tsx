import { ChangeRow } from '@vantora/kit/pieces/ChangeRow.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { SoundWave } from '../../timeline/view/SoundWave.tsx';
import { tookWords } from '../model/durationWords.ts';
import { FILM_PAGE, isPage } from '../model/fileWords.ts';
import type { RunChange } from '../model/runChanges.ts';
import { useChatPlace } from '../reply/ReplyContext.ts';
import { ChangeStrip } from './ChangeStrip.tsx';
import { useStepStill } from '../history/useStepStill.ts';

/** Pressing it takes the film there. */
export function ChangeLine({ job, change }: { job: AgentJob; change: RunChange }) {
  const { at, detail, path, title } = change;
  const { fileAddress, onSeek, project } = useChatPlace();
  const clip = useStudio(({ elements }) => elements.find((element) => isAbout(change, element)));
  const start = clip?.start ?? (path === FILM_PAGE ? 0 : undefined);
  // A moment in: scenes and titles often begin with an entrance.
  const shownAt = start === undefined ? undefined : start + Math.min(4, (clip?.duration ?? 4) / 2);
  const { place, still } = useStepStill(job, isPage(path) ? shownAt : undefined);

  function pictureOf() {
    if (kindOf(path) === 'image') return fileAddress(path);
    if (kindOf(path) !== 'audio') return still;
    return (
      <span className="h-[29px] w-12 flex-none rounded-[3.5px] bg-clip-sound px-1 py-1.5 text-clip-sound-edge">
        <SoundWave projectId={project.id} path={path} />
      </span>
    );
  }

  const look = still && clip && shownAt !== undefined && (
    <ChangeStrip job={job} still={still} at={shownAt} range={{ start: clip.start, end: clip.start + clip.duration }} />
  );
  const row = (
    <div ref={place} data-change-file={path}>
      <ChangeRow
        picture={pictureOf()}
        title={clip && change.element ? clip.label : title}
        detail={detail}
        time={at === undefined ? undefined : tookWords(at - (job.ranAt ?? job.startedAt))}
        onPress={shownAt === undefined ? undefined : () => onSeek(shownAt)}
      />
    </div>
  );
  return (
    <Tooltip label={look} side="right" delay={500} disabled={!look}>
      {row}
    </Tooltip>
  );
}

function isAbout({ element, path }: RunChange, { compositionSrc, domId, src, vnaId }: TimelineElement): boolean {
  if (!element || path !== FILM_PAGE) return compositionSrc === path || src === path;
  return element.id === undefined ? element.vna === vnaId : element.id === domId;
}
