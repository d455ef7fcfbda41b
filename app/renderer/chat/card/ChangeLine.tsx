/*
 * Draws one change of a run as a row that can be pressed and, where there is more to see,
 * unfolded. A video that still exists goes to VideoChange, and everything else to FilmChange.
 * FilmChange looks for the clip the change is about, derives a moment of the film from it, and
 * uses that moment both for the still and for the press.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { ChangeRow } from '@vantora/kit/pieces/ChangeRow.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useId, useState } from 'react';
import { stillAddress } from '../../composer/comments/pointedStill.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { canView, typeOf } from '../../media/fileTypes.ts';
import { PageDialog } from '../files/PageCard.tsx';
import { showFile } from '../../composer/showFile.ts';
import { useStepStill } from '../history/useStepStill.ts';
import { unfold } from '../list/reveal.ts';
import { clockWords } from '../../runs/durationWords.ts';
import type { RunChange } from '../model/runChanges.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { storyboardPress } from '../storyboard.ts';
import { ChangePicture } from './ChangePicture.tsx';
import { ChangePictures } from './ChangeStill.tsx';
import { Colours, EditLines } from './EditLines.tsx';
import { VideoChange } from './VideoChange.tsx';

interface ChangeLineProps {
  job: AgentJob;
  change: RunChange;
  /**
   * Counted from one. ChangeList finds the row again by this number through data-run-change.
   */
  number: number;
}

/**
 * A single line of edits is already told by the row itself, so only several lines, a picture or a
 * still are worth unfolding.
 */
const unfolds = ({ isPictured, lines, still }: RunChange): boolean =>
  lines.length > 1 || isPictured === true || still !== undefined;

export function ChangeLine({ change, job, number }: ChangeLineProps) {
  // `at` is shown as the time since the run began, counted from ranAt, or from startedAt where
  // that is absent.
  const { at, failed, key, lines, path, still } = change;
  const [open, setOpen] = useState(false);
  const listId = useId();
  return (
    <div
      data-run-change={number}
      data-change-file={path}
      data-change-clips={lines.length > 0 ? key : undefined}
      data-change-failed={failed || undefined}
      // While Zibbo shows it on the film.
      className="rounded-control transition-colors data-acted:bg-chosen"
    >
      <div className="flex items-center gap-3">
        <div className="min-w-0 flex-1">
          {typeOf(path) === 'video' && !change.isGone ? (
            <VideoChange change={change} />
          ) : (
            <FilmChange change={change} job={job} />
          )}
        </div>
        {unfolds(change) && (
          <IconButton
            size="tool"
            label={open ? 'Hide this change' : 'More of this change'}
            aria-expanded={open}
            aria-controls={listId}
            className="-mx-1"
            onClick={({ currentTarget }) => unfold(currentTarget, () => setOpen(!open))}
          >
            <Icon name={open ? 'chevronDown' : 'chevronRight'} size={12} />
          </IconButton>
        )}
        {at !== undefined && <Count>{clockWords(at - (job.ranAt ?? job.startedAt))}</Count>}
      </div>
      {open && (
        <div id={listId} className="pb-1">
          {(change.isPictured || still) && <ChangePictures jobId={job.id} change={change} />}
          {lines.length > 1 && <EditLines lines={lines} isNumbered={still !== undefined && still.boxes.length > 1} />}
        </div>
      )}
    </div>
  );
}

/** Pressing it takes the film there, or shows the file. */
function FilmChange({ change, job }: { change: RunChange; job: AgentJob }) {
  const { failed, lines, meta, path, range, still, title, writes } = change;
  const { onSeek, project } = useChatPlace();
  const clip = useStudio(({ elements }) => elements.find((element) => isAbout(change, element)));
  const [isPageShown, setPageShown] = useState(false);
  const isPage = typeOf(path) === 'page';
  // The clip as it stands now goes before the range recorded with the change. A clip from 10
  // lasting 6 gives 10 + min(4, 3) = 13, one lasting 20 gives 14, and the film page without either
  // uses 0 to 4, so 2. Other files get no moment.
  const [start, end] = clip ? [clip.start, clip.start + clip.duration] : (range ?? (path === FILM_PAGE ? [0, 4] : []));
  // A moment in: scenes and titles often begin with an entrance.
  const shownAt = start === undefined ? undefined : start + Math.min(4, (end! - start) / 2);
  // Only pages and changes without a path ask for a still of the film; for other files the moment
  // serves the press alone.
  const { place, still: frame } = useStepStill(job, isPage || !path ? shownAt : undefined);

  // The order decides: a removed file has no press, the storyboard goes before the film, and the
  // film before the page dialog. A page therefore opens in the dialog only if it has no moment in
  // the film.
  function pressOf() {
    if (change.isGone) return undefined;
    const onBoard = storyboardPress(project.path, path);
    // Null and undefined differ here. Undefined lets the search go on below, while null ends it
    // with no press at all.
    if (onBoard !== undefined) return onBoard ?? undefined;
    if (shownAt !== undefined) return () => onSeek(shownAt);
    if (isPage) return () => setPageShown(true);
    return canView(path) ? () => void showFile(project.path, { path, version: writes }) : undefined;
  }
  return (
    <div ref={place}>
      <ChangeRow
        picture={<ChangePicture change={change} film={[frame, still && stillAddress(project.id, still.after)]} />}
        title={title}
        detail={
          <>
            {lines.length === 1 && <Colours line={lines[0]!} />}
            {meta || (range && `${filmTime(range[0])} to ${filmTime(range[1])}`)}
            {failed && <span className="text-failed"> · failed</span>}
          </>
        }
        onPress={pressOf()}
      />
      {isPageShown && <PageDialog file={{ path, version: writes }} onClose={() => setPageShown(false)} />}
    </div>
  );
}

/**
 * A change to a file of its own is matched by the clip's source. In the film page many clips share
 * one path, so there the element decides, by its id if it has one and otherwise by vna.
 */
function isAbout({ element, path }: RunChange, { compositionSrc, domId, src, vnaId }: TimelineElement): boolean {
  if (!element || (path && path !== FILM_PAGE)) return compositionSrc === path || src === path;
  return element.id === undefined ? element.vna === vnaId : element.id === domId;
}
