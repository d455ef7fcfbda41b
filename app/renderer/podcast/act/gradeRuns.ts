/*
 * Runs the colour grading of a project's cameras and keeps how it stands, by project path. A run
 * goes from running to done or failed, and a stopped one is removed as if it had not begun.
 * `followGrades` must be active for progress to arrive and for a result to vanish when its history
 * step is undone. Successful gradings that made a step are also recorded among the versions of the
 * episode.
 */
import type { Graded, GradeProgress } from '@vantora/studio-contracts/podcast/grade.ts';
import { gradeLookOf } from '@vantora/studio-contracts/podcast/gradeLooks.data.ts';
import type { PodcastRefused } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { countOf } from '../../chat/model/fileEditWords.ts';
import type { PathKeyed } from '../../frame/project/renames.ts';
import { failureSentence, track } from '../../frame/reports.ts';

export type GradeRun =
  | { state: 'running'; progress: GradeProgress | null }
  | (Graded & { state: 'done' })
  | { state: 'failed'; error: string };

/** The last grading of each project in this page. */
const useRuns = create<Record<Folder, GradeRun | undefined>>(() => ({}));

export const useGradeRun = (project: Folder): GradeRun | undefined => useRuns((runs) => runs[project]);

/**
 * The store merges, so only this project's entry is replaced.
 */
const keep = (project: Folder, run: GradeRun | undefined) => useRuns.setState({ [project]: run });

export const gradeRunsByPath: PathKeyed = {
  move(from, { path }) {
    // Read before the write, which empties the old path and fills the new one in a single change.
    const run = useRuns.getState()[from];
    useRuns.setState({ [from]: undefined, [path]: run });
  },
  free: (path) => keep(path, undefined),
};

/** Brings the cameras together in colour, or gives them all one look. Nothing happens while that goes on already. */
export async function runGrade(project: Folder, look?: string): Promise<GradeRun | { state: 'stopped' } | undefined> {
  // The running state is set below before anything is awaited, so a second call in the same moment
  // already ends here.
  if (useRuns.getState()[project]?.state === 'running') return undefined;
  track(look === undefined ? 'podcast_ui:grade' : `podcast_ui:grade_look:${look}`);
  keep(project, { state: 'running', progress: null });
  const asked = look === undefined ? desktop.podcast.grade(project) : desktop.podcast.gradeLook(project, look);
  const answer = await asked.catch((failure: unknown): PodcastRefused => ({
    ok: false,
    error: failureSentence(failure),
  }));
  // A stop comes either as an answer of its own or as a refusal with the code `stopped`; neither
  // is shown as a failure.
  if ('stopped' in answer || (!answer.ok && answer.code === 'stopped')) {
    keep(project, undefined);
    return { state: 'stopped' };
  }
  // Not awaited: the result is shown without waiting for the record, whose failure is only logged.
  if (answer.ok && answer.entryId !== null) void recordGrade(project, answer, answer.entryId);
  const run: GradeRun = answer.ok ? { ...answer, state: 'done' } : { state: 'failed', error: answer.error };
  keep(project, run);
  return run;
}

/** For the versions of the episode. */
async function recordGrade(project: Folder, { asShot, cameras, look = 'matched' }: Graded, entryId: string) {
  // With 4 cameras of which 1 stays as shot, 3 are counted as matched and `, 1 as shot` follows;
  // with none as shot the tail is left out.
  const matched = `${countOf(cameras - asShot, 'camera')} matched${asShot > 0 ? `, ${asShot} as shot` : ''}`;
  const label = look === 'matched' ? matched : (gradeLookOf(look)?.label ?? 'Graded');
  await desktop.podcast
    .recordPiece(project, { piece: 'grade', settings: { look, cameras, asShot }, label, entryId })
    .catch((failure: unknown) => console.warn('[podcast] piece not recorded:', failure));
}

/** What a grading has told holds until the step that it made is taken back. */
export function followGrades(): () => void {
  const stops = [
    desktop.podcast.onGrade(({ progress, projectPath }) => {
      // Progress that arrives after the end must not turn a finished run back into a running one.
      if (useRuns.getState()[projectPath]?.state === 'running') keep(projectPath, { state: 'running', progress });
    }),
    desktop.agent.onHistoryChanged(({ projectPath }) => void dropUndone(projectPath)),
  ];
  return () => stops.forEach((stop) => stop());
}

async function dropUndone(project: Folder) {
  const run = useRuns.getState()[project];
  if (run?.state === 'running' || run === undefined) return;
  // A grading that made no step has nothing that could be undone, so its result stays.
  if (run.state === 'done' && run.entryId === null) return;
  // A failed run has no step to look for. It skips the question and is cleared by the next change
  // of the history.
  const steps = run.state === 'done' ? await desktop.agent.historySteps(project).catch(() => []) : [];
  const isThere = run.state === 'done' && steps.some(({ id, out }) => id === run.entryId && !out);
  // The history was awaited, and a new grading may have begun meanwhile; only the very run that
  // was looked at is dropped.
  if (!isThere && useRuns.getState()[project] === run) keep(project, undefined);
}
