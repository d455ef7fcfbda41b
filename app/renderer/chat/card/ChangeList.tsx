/*
 * Turns a finished or running job into rows of changes, with a summary and the run's media below.
 * runChanges does the wording from the log, the history step and the clips of the timeline; the
 * result is memoised, so later edits to the film do not reword it. Long lists start folded, and
 * the same summary names the group for screen readers.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useFilm } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useHistorySteps } from '../history/historySteps.ts';
import { changeSummaryLine, entriesOf, runChanges } from '../model/runChanges.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { ChangeLine } from './ChangeLine.tsx';
import { RunMediaCards } from './RunMediaCards.tsx';

const shownAtFirst = 3;

/** What a run has changed. */
export function ChangeList({ job }: { job: AgentJob }) {
  const [all, setAll] = useState(false);
  const list = useRef<HTMLDivElement>(null);
  const { name } = useChatPlace().project;
  const { store } = useFilm().player;
  // A new scene comes into the timeline a moment after its run has ended.
  const scenesShown = useStudio(({ elements }) =>
    elements.length === 0
      ? undefined
      : elements.filter(({ compositionSrc = '' }) => job.changedFiles?.includes(compositionSrc)).length,
  );
  const step = useHistorySteps(({ steps }) => steps.find(({ id }) => id === job.historyEntryId));
  // Clips and duration are read with getState and not subscribed to. The rows are worded again
  // only when the job, the name, the step or the count of its scenes changes.
  const changes = useMemo(() => {
    // The names of then stay: a card is not worded anew with every later edit.
    const clips = scenesShown === undefined ? [] : useStudio.getState().elements;
    // A length set by the run itself wins over the player's present duration, which later edits
    // may have changed.
    const { to } = job.fileEdits?.[FILM_PAGE]?.find(({ kind }) => kind === 'length') ?? {};
    return runChanges(
      { ...job, step },
      {
        name,
        seconds: typeof to === 'number' ? to : store.getState().duration,
        // An element with an id is looked up by that alone; vna is tried only without one.
        labelOf: ({ id, vna }) => clips.find(({ domId, vnaId }) => (id ? id === domId : vna && vna === vnaId))?.label,
        clipOf: (path) => clips.find(({ compositionSrc }) => compositionSrc === path),
      },
    );
  }, [job, name, scenesShown, step, store]);
  // A fold that hides just one row is not worth it: four changes are all shown, while five show
  // three and "+2 more".
  const more = changes.length - shownAtFirst;
  const shown = all || more <= 1 ? changes : changes.slice(0, shownAtFirst);
  // A run undone only in part keeps its full colours.
  const isOut = job.undoEntryId !== undefined && !job.partlyUndone;
  const summary = changeSummaryLine(changes, entriesOf(job.log, 'picture').length);

  function showAll() {
    // Drawn at once, so the fourth row exists when it is searched for. The pressed button vanishes
    // with the unfolding, and focus moves on to that row if it has a button.
    flushSync(() => setAll(true));
    list.current!.querySelector<HTMLElement>(`[data-run-change="${shownAtFirst + 1}"] button`)?.focus();
  }

  return (
    <div
      ref={list}
      role="group"
      aria-label={summary}
      className={`empty:hidden ${isOut ? 'text-ink-3 [&_img]:opacity-45' : ''}`}
    >
      {shown.map((change, place) => (
        <ChangeLine key={change.key} job={job} change={change} number={place + 1} />
      ))}
      {changes.length > 1 && (more > 1 || changes.some(({ lines }) => lines.length > 1)) && (
        <p className="flex items-baseline gap-2 pt-0.5 text-tool text-ink-3 empty:hidden">
          {!job.video && <span data-change-count>{summary}</span>}
          {shown.length < changes.length && (
            <TextButton data-run-more={more} aria-expanded={false} onClick={showAll}>
              +{more} more
            </TextButton>
          )}
        </p>
      )}
      <RunMediaCards log={job.log} />
    </div>
  );
}
