/*
 * Joins the studio's histories to runs, titles, renames and pages. Pages come in through the
 * handlers, while news of runs, changed histories and moved projects comes through the joints.
 * Much of it ends in refresh, which brings a project's run cards in line with its history.
 */
import { createFirstTitles } from '@vantora/projects/firstTitle.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { assertOwnRequest } from '@vantora/runs/ownRequest.ts';
import { createProjectSteps } from '@vantora/studio-server/history/projectSteps.ts';
import { createRenameSteps } from '@vantora/studio-server/history/renameSteps.ts';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../host.ts';
import { askInWindow } from '../shell/askInWindow.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildHistoryHandlers } from './historyHandlers.ts';
import { refreshJobs } from '@vantora/runs/runHistory.ts';
import { createStepLengths } from '@vantora/studio-server/history/stepLengths.ts';
import { createStepStills } from '@vantora/studio-server/history/stepStills.ts';

const pruneAfterMs = 60_000;

/** Every project's steps: what pages and agents do with them, and who tells the histories what. */
export function installHistory(host: Host): void {
  const { cleanup, handlers, joints, quit } = host;
  const studio = studioOf(host);
  const projects = projectsOf(host);
  // Asked for at each use and not kept, since the joint may be provided later than this runs.
  // Until then no project counts as busy.
  const jobs = () => joints.ask('jobs');
  const findJob = (id: string) => jobs()?.find(id);
  const isBusy = (project: Folder) => jobs()?.hasActive(project) ?? false;
  const { histories } = studio;

  async function lastRunOf(project: Folder) {
    await jobs()?.open(project); // its runs of earlier days are read then
    // The first match is taken, so the order of the list decides which run counts as the last.
    // Live runs and runs without a history entry are passed over.
    const run = jobs()
      ?.list(project)
      .find((job) => !isLive(job) && job.historyEntryId !== undefined);
    // jobId is left out when no run fits, and 'agent:undoLastRun' then answers with its reason.
    return { name: (await projects.describe(project)).name, ...(run && { jobId: run.id }) };
  }
  const titles = createFirstTitles({
    findRoute: async (name, engine) => joints.ask('account')?.findFastRoute?.(name, engine),
    rename: (project, name) => projects.renames.rename(project, name),
    log: host.log,
  });
  // A rename made here first makes titles forget the project. The rename that titles makes itself
  // goes straight to projects.renames and skips this.
  const renames = createRenameSteps({
    nameOf: async (project) => (await projects.recents.find(project))?.name,
    rename(project, name) {
      titles.forget(project);
      return projects.renames.rename(project, name);
    },
    positionOf: histories.positionOf,
    isBusy,
    onChanged: studio.tellChanged,
  });
  const lengthAt = createStepLengths(studio);
  // Needs the jobs joint to be provided by the time it is called.
  const refresh = (project: Folder) => refreshJobs(project, histories, jobs()!, lengthAt);
  handlers.add(
    buildHistoryHandlers({
      assertOwn: (event, jobId) => assertOwnRequest({ find: findJob }, event, jobId),
      steps: createProjectSteps({
        histories,
        renames,
        isBusy,
        findJob,
        // The job may be gone by now, and then there is nothing to update. Otherwise it is kept
        // before it is published.
        onJobChanged(id) {
          const job = findJob(id);
          if (!job) return;
          jobs()!.keep(job);
          jobs()!.publish(job);
        },
      }),
      stepStill: createStepStills(studio),
      lastRunOf,
      refresh,
      ask: (event, question) => askInWindow(host, event, question),
      check: projects.open.check,
    }),
  );
  joints.hear('historyChanged', refresh);
  // A run with a history entry but no line counts still needs a refresh; once it has its counts,
  // further news of it causes none here.
  joints.hear('job', (job) => {
    void titles.hear(job);
    if (job.historyEntryId !== undefined && job.lineCounts === undefined) refresh(job.projectPath);
  });

  joints.provide('renameWithUndo', renames.renameWithUndo);
  joints.provide('expectTitle', titles.expect);
  // A move has two halves: the history is closed under the old path first, and the function
  // answered here then takes the new path and tells renames.
  joints.hear('projectMove', async (from) => {
    await histories.close(from);
    return (to) => renames.moved(from, to);
  });
  // Closes the histories that are still open as a step of quitting.
  quit.step('records', 'histories', () => histories.closeAll());
  // Nobody waits for it, so it comes when the start is long over.
  const prune = setTimeout(() => void histories.prune(), pruneAfterMs).unref();
  // Stops a prune that has not begun; unref above already keeps the timer from holding the process
  // open.
  cleanup.add(() => clearTimeout(prune));
}
