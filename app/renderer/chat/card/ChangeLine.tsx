import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { ChangeRow } from '@vantora/kit/pieces/ChangeRow.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useId, useState } from 'react';
import { stillAddress } from '../../comments/pointedStill.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { SoundWave } from '../../timeline/view/SoundWave.tsx';
import { canShow, typeOf } from '../files/fileTypes.ts';
import { showFile } from '../files/showFile.ts';
import { PageDialog } from '../files/PageCard.tsx';
import { useVideoStill } from '../files/useVideoStill.ts';
import { useStepStill } from '../history/useStepStill.ts';
import { unfold } from '../list/reveal.ts';
import { tookWords } from '../model/durationWords.ts';
import type { EditKind, EditLine } from '../model/fileEditWords.ts';
import { FILM_PAGE } from '../model/fileWords.ts';
import type { RunChange } from '../model/runChanges.ts';
import { useChatPlace } from '../reply/ReplyContext.ts';
import { ChangeStill } from './ChangeStill.tsx';

const kindIcons: Record<EditKind, IconName> = {
  added: 'plus',
  removed: 'trash',
  typed: 'font',
  recoloured: 'palette',
  moved: 'move',
  animated: 'keyframe',
  length: 'scissors',
  changed: 'edit',
};
const thumb = 'grid h-[29px] w-12 flex-none place-items-center overflow-hidden rounded-[3.5px] bg-sunk text-ink-3';

/** Pressing it takes the film there, or shows the file; unfolded it has its lines and its picture large. */
export function ChangeLine({ change, job, number }: { job: AgentJob; change: RunChange; number: number }) {
  const { at, failed, lines, meta, path, range, strip, title, writes } = change;
  const { fileAddress, onSeek, project } = useChatPlace();
  const clip = useStudio(({ elements }) => elements.find((element) => isAbout(change, element)));
  const [open, setOpen] = useState(false);
  const [isPageShown, setPageShown] = useState(false);
  const [broken, setBroken] = useState<string[]>([]);
  const listId = useId();
  const type = typeOf(path);
  const [start, end] = clip ? [clip.start, clip.start + clip.duration] : (range ?? (path === FILM_PAGE ? [0, 4] : []));
  // A moment in: scenes and titles often begin with an entrance.
  const shownAt = start === undefined ? undefined : start + Math.min(4, (end! - start) / 2);
  const still = change.still && !broken.includes(change.still.after) ? change.still : undefined;
  const { place, still: stepStill } = useStepStill(job, type === 'page' ? shownAt : undefined);
  const address = type === 'image' && !broken.includes(path) && fileAddress(path);
  const src = address ? `${address}?v=${writes}` : (stepStill ?? (still && stillAddress(project.id, still.after)));
  const unfolds = lines.length > 1 || still !== undefined;

  const picture =
    type === 'video' ? (
      <VideoThumb change={change} />
    ) : type === 'audio' ? (
      <span className="h-[29px] w-12 flex-none rounded-[3.5px] bg-clip-sound px-1 py-1.5 text-clip-sound-edge">
        <SoundWave projectId={project.id} path={path} />
      </span>
    ) : (
      <span className={thumb} data-edit-kind={lines[0]?.kind}>
        {src ? (
          <img
            alt=""
            src={src}
            draggable={false}
            onError={() => setBroken([...broken, address ? path : (still?.after ?? '')])}
            className="h-[29px] w-12 object-cover"
          />
        ) : (
          <Icon name={kindIcons[lines[0]?.kind ?? 'changed']} size={15} />
        )}
      </span>
    );

  function pressOf() {
    if (shownAt !== undefined) return () => onSeek(shownAt);
    if (type === 'page') return () => setPageShown(true);
    return canShow(path) ? () => void showFile(project.path, { path }) : undefined;
  }
  const detail = meta || (range && `${filmTime(range[0])} to ${filmTime(range[1])}`);
  return (
    <div ref={place} data-run-change={number} data-change-file={path} data-change-failed={failed || undefined}>
      <div className="flex items-center gap-1.5">
        <div className="min-w-0 flex-1">
          <ChangeRow
            picture={picture}
            title={title}
            detail={
              <>
                {lines.length === 1 && <Colours line={lines[0]!} />}
                {detail}
                {failed && <span className="text-failed"> · failed</span>}
              </>
            }
            time={at === undefined ? undefined : tookWords(at - (job.ranAt ?? job.startedAt))}
            onPress={pressOf()}
          />
        </div>
        {unfolds && (
          <IconButton
            size="tool"
            label={open ? 'Hide this change' : 'More of this change'}
            aria-expanded={open}
            aria-controls={listId}
            className="-mr-1.5"
            onClick={({ currentTarget }) => unfold(currentTarget, () => setOpen(!open))}
          >
            <Icon name={open ? 'chevronDown' : 'chevronRight'} size={12} />
          </IconButton>
        )}
      </div>
      {open && (
        <div id={listId} className="pb-1">
          {still && (
            <ChangeStill
              still={still}
              strip={strip}
              range={range}
              onMissing={() => setBroken([...broken, still.after])}
            />
          )}
          <ol className="text-tool">
            {(lines.length > 1 ? lines : []).map((line, index) => (
              <li
                key={index}
                data-edit-line={index + 1}
                title={`${line.title} ${line.meta}`}
                className="flex h-tool items-center gap-1.5"
              >
                <Icon name={kindIcons[line.kind]} size={13} className="flex-none text-ink-3" />
                <span className="truncate">
                  {line.title} <Colours line={line} />
                  <span className="text-ink-3">{line.meta}</span>
                </span>
                {line.range && (
                  <IconButton
                    size="mini"
                    label="Show in the preview"
                    data-change-show
                    className="-mr-1 ml-auto"
                    onClick={() => onSeek((line.range![0] + line.range![1]) / 2)}
                  >
                    <Icon name="play" size={10} />
                  </IconButton>
                )}
              </li>
            ))}
          </ol>
        </div>
      )}
      {isPageShown && <PageDialog open file={{ path }} onOpenChange={setPageShown} />}
    </div>
  );
}

function Colours({ line: { colours } }: { line: EditLine }) {
  return colours?.map((colour, place) => (
    <i
      key={place}
      title={colour}
      className="mr-1 inline-block size-2.5 rounded-full align-[-1px] inset-ring inset-ring-line-strong"
      style={{ backgroundColor: colour }}
    />
  ));
}

/** A video that was written a moment ago may not be whole yet. */
const freshMs = 10_000;

function VideoThumb({ change: { at = 0, path } }: { change: RunChange }) {
  const [isFresh] = useState(() => Date.now() - at < freshMs);
  const { onError, src, state } = useVideoStill(path, at, isFresh);
  return (
    <span
      className={thumb}
      role={state === 'missing' ? 'img' : undefined}
      aria-label={state === 'missing' ? 'file not found' : undefined}
    >
      {src ? (
        <img alt="" src={src} onError={onError} className="h-[29px] w-12 object-cover" />
      ) : (
        <Icon name={state === 'missing' ? 'imageMissing' : 'film'} size={15} />
      )}
    </span>
  );
}

function isAbout({ element, path }: RunChange, { compositionSrc, domId, src, vnaId }: TimelineElement): boolean {
  if (!element || path !== FILM_PAGE) return compositionSrc === path || src === path;
  return element.id === undefined ? element.vna === vnaId : element.id === domId;
}
