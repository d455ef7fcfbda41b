import { Button } from '@vantora/kit/controls/Button.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useCallback, useEffect, useState } from 'react';
import { useRuns } from '../runs/runList.ts';
import { currentProject } from '../frame/project/projectSession.ts';
import { failureSentence } from '../frame/reports.ts';
import { useFilm } from '../studio/FilmContext.ts';

const filmPages = /^(?:index\.html|compositions\/.+\.html)$/i;

/**
 * A film that has brought the page to a halt is not loaded with its project. It is again once one of its pages has
 * changed, or when the person wants it.
 */
export function usePausedPreview(): [paused: boolean, resume: () => void] {
  const { path, player } = useFilm();
  const [paused, setPaused] = useState(() => currentProject()?.previewPaused === true);
  const resume = useCallback(() => {
    setPaused(false);
    // The next time it is opened as any other film.
    desktop.projects
      .organize(path, 'previewPaused', false)
      .catch((failure: unknown) => console.warn('[paused preview]', failure));
  }, [path]);
  useEffect(() => {
    if (!paused) return;
    const stops = [
      desktop.watcher.onChange(({ files, gone, projectPath }) => {
        if (projectPath === path && !gone && files.some((file) => filmPages.test(file))) resume();
      }),
      player.store.subscribe(({ playing }, before) => playing && !before.playing && resume()),
    ];
    return () => stops.forEach((stop) => stop());
  }, [paused, path, player, resume]);
  return [paused, resume];
}

/** Why the last run cannot be taken back now; null when it can. */
function lastRunUndoRefusal(jobs: readonly AgentJob[]): string | null {
  const last = lastOf(jobs);
  if (!last) return 'No run available to undo yet.';
  if (jobs.some(isLive)) return "Wait for this project's run to finish.";
  if (!last.historyEntryId) return 'The last run has no saved changes to undo.';
  return last.undoEntryId ? 'The last run is already undone.' : null;
}

const lastOf = (jobs: readonly AgentJob[]) =>
  jobs.reduce<AgentJob | undefined>((last, job) => (last && last.startedAt >= job.startedAt ? last : job), undefined);

export function PausedPreview({ onResume }: { onResume: () => void }) {
  const { edits } = useFilm();
  const runs = useRuns((list) => list.runs);
  // What another program would like has not begun, and may never.
  const jobs = [...runs.values()].filter((job) => jobState(job) !== 'waiting');

  async function undo() {
    try {
      const answer = await desktop.agent.undo(lastOf(jobs)!.id);
      if (answer.ok) onResume();
      else edits.onNotice(answer.reason, 'error');
    } catch (failure) {
      edits.onNotice(failureSentence(failure), 'error');
    }
  }

  return (
    <div
      role="status"
      data-preview-paused
      className="absolute inset-0 z-4 grid place-content-center justify-items-center gap-3 px-6 text-center text-read text-ink-2"
    >
      <b className="cut-wide text-title text-ink">Preview paused</b>
      <p className="max-w-96">
        You can undo the last run or ask Zibbo to fix the scene. The preview will load when the scene changes.
      </p>
      <div className="flex gap-2">
        <Button kind="solid" blocked={lastRunUndoRefusal(jobs)} onClick={() => void undo()}>
          Undo the last run
        </Button>
        <Button kind="line" onClick={onResume}>
          Load it anyway
        </Button>
      </div>
    </div>
  );
}
