/*
 * Ties the runs of agents to the steps in a project's history. One half opens a turn before an
 * agent works and closes it as a step, noting which of its files others changed meanwhile. The
 * other half rereads the steps later and brings the saved jobs up to date: what they changed, and
 * whether it has been taken back. A job finds its step by `historyEntryId`, and steps of one run
 * belong together by their turn.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import type { RunHistory } from './runWindows.ts';
import type { JobTable } from './jobTable.ts';
import { hidesItsLength, placedEdits, stepChanges } from '@vantora/studio-server/changes/stepChanges.ts';
import { filesOfSteps } from '@vantora/studio-server/history/recorder.ts';
import { pointBefore, standingOf } from '@vantora/studio-server/history/steps.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { ProjectHistories } from '@vantora/studio-server/history/projectHistories.ts';
import type { createStepLengths } from '@vantora/studio-server/history/stepLengths.ts';

/** What the runs of agents need of a project's history. */
export const createRunHistory = ({ historyFor }: Pick<ProjectHistories, 'historyFor'>): RunHistory => ({
  async begin(project) {
    const history = await historyFor(project);
    const turn = await history.beginTurn();
    // Taken once the turn is open, so that `end` can tell steps added since then from older ones.
    const known = new Set(history.list().map(({ id }) => id));
    return {
      turn: turn.id,
      async end(by) {
        const step = await turn.end(by);
        if (!step) return null;
        // Steps that came during the turn but carry another turn are other people's. If one of
        // them touched a.html and this step did too, a.html is unpinned.
        const others = history.list().filter((other) => !known.has(other.id) && other.turn !== turn.id);
        const moved = new Set(others.flatMap(({ files }) => files.map(({ path }) => path)));
        return { ...step, unpinned: step.files.map(({ path }) => path).filter((path) => moved.has(path)) };
      },
    };
  },
});

/** The cards of runs tell what they changed, and whether it still stands. */
export function refreshJobs(
  project: Folder,
  { historyFor }: Pick<ProjectHistories, 'historyFor'>,
  table: Pick<JobTable, 'all' | 'keep' | 'publish'>,
  lengthAt: ReturnType<typeof createStepLengths>,
): void {
  const jobs = table.all().filter((job) => job.projectPath === project && job.historyEntryId !== undefined);
  if (!jobs.length) return;
  // After a restart the card is drawn from the log alone.
  function tell(job: (typeof jobs)[number]) {
    table.keep(job);
    table.publish(job);
  }
  void historyFor(project)
    .then(async (history) => {
      const steps = history.list();
      const { stands, moves } = standingOf(steps);
      for (const job of jobs) {
        const own = steps.find(({ id }) => id === job.historyEntryId);
        // Without `own` this stays empty: no id equals undefined, and a step without a turn
        // matches by id alone.
        const run = steps.filter(({ id, turn }) => id === own?.id || (turn !== undefined && turn === own?.turn));
        const out = run.filter(({ id }) => !stands.has(id));
        const undo = out.length && steps.findLast(({ id }) => moves.get(id)?.took.includes(out[0]!.id))?.id;
        // One of three steps out is partly undone; three of three is not, though `undoEntryId` is
        // set in both cases if a step took the first.
        const isPartly = out.length > 0 && out.length < run.length;
        const isNew = own !== undefined && job.lineCounts === undefined;
        if (isNew) {
          const files = filesOfSteps(run);
          const changes = await stepChanges(history, { files });
          const edits = await placedEdits(history, { files }, changes, () => readInside(project, FILM_PAGE));
          // Another reading may have been faster.
          if (job.lineCounts === undefined) job.log.push(...edits);
          Object.assign(job, changes);
        }
        // `undo` is 0 when nothing is out, so it is made undefined before the comparison.
        // Unchanged jobs are neither kept nor published again.
        if (!isNew && (undo || undefined) === job.undoEntryId && isPartly === (job.partlyUndone ?? false)) continue;
        delete job.undoEntryId;
        delete job.partlyUndone;
        if (undo) job.undoEntryId = undo;
        if (isPartly) job.partlyUndone = true;
        tell(job);
        if (!isNew || !(await hidesItsLength(history, { files: filesOfSteps(run) }))) continue;
        const [from, to] = await Promise.all([
          lengthAt(project, pointBefore({ steps }, run[0]!.id)),
          lengthAt(project, run.at(-1)!.id),
        ]);
        // The card has been told already, so an unknown length or a difference below 0.01 only
        // leaves out the length edit.
        if (from === null || to === null || Math.abs(from - to) < 0.01) continue;
        const edits = job.fileEdits?.[FILM_PAGE] ?? [];
        job.fileEdits = { ...job.fileEdits, [FILM_PAGE]: [...edits, { kind: 'length', name: {}, from, to }] };
        tell(job);
      }
    })
    .catch((failure: unknown) => noteError(failure, 'refreshJobs'));
}
