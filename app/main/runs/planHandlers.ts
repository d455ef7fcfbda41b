/*
 * Starts the projects that an agent has proposed in its answer. The handler checks that the plan
 * belongs to the given project, did not come with it and is named properly, then asks about the
 * cost. After that the plan starter takes over and uses the callbacks given to it to make each
 * project, keep the state of the plan and queue the first run.
 */
import { folderNameFrom } from '@vantora/projects/projectNames.ts';
import { createPlanStarter } from '@vantora/projects/startPlan.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteGuardRefusal } from '@vantora/system/reports/noteGuardRefusal.ts';
import type { AgentService } from '../agents/agentService.ts';
import type { ProjectService } from '../projects/projectService.ts';
import type { RunService } from './runService.ts';

type Job = NonNullable<ReturnType<RunService['table']['find']>>;

/** The projects that an agent's answer has proposed. */
export function buildPlanHandlers(
  projects: ProjectService,
  agents: AgentService,
  runs: RunService,
): Pick<Handlers<typeof agentBridge>, 'agent:startPlan'> {
  const { maker, open, recents } = projects;
  const { table } = runs;
  const start = createPlanStarter<Job>({
    checkStart: (job) => agents.checkProject(job.projectPath),
    // The job is stored first and published second, so that whoever hears of it finds the stored
    // state.
    keep(job) {
      table.keep(job);
      table.publish(job);
    },
    async make(job, entry, copy) {
      // A proposed name that leaves no usable folder name becomes 'Untitled'.
      const request = { name: folderNameFrom(entry.name) || 'Untitled', source: 'plan' };
      const made = await (copy
        ? maker.duplicate(job.projectPath, { ...request, pickFreeName: true })
        : maker.create(request));
      // Only a copy has a poster to take over from the project of the plan. It is copied before
      // the new project is presented.
      if (copy) await projects.posters.copy(job.projectPath, made.path);
      return (await projects.present(made.path)).path;
    },
    isListed: async (project) => (await recents.find(project)) !== undefined,
    // The new project is opened before its run is queued. The brief serves both as the instruction
    // and as the words shown as asked, and the run keeps the engine, model and effort of the
    // plan's job.
    async run({ engine, model, effort }, projectPath, brief) {
      await runs.open(projectPath);
      return table.enqueue({ engine, model, effort, projectPath, instruction: brief, ask: brief });
    },
  });

  return {
    async 'agent:startPlan'(event, jobId, project, names) {
      await runs.open(await open.check(project));
      const job = table.find(jobId);
      // Paths are compared by key, not letter by letter, since two spellings may mean the same
      // folder.
      if (job && pathKey(job.projectPath) !== pathKey(project))
        throw new Refusal('That plan belongs to another project.');
      if (job?.shipped) {
        noteGuardRefusal('plan', 'came_with_project', job.projectPath);
        throw new Refusal(
          'This plan came with the project, so it does not start as yours. Ask for it in your own words.',
        );
      }
      // Leaving the names out, or null, makes no choice, and undefined is passed on. An empty list
      // is a list and goes on as it is; a list with one entry that is no text is refused.
      const isList = Array.isArray(names) && names.every((name) => typeof name === 'string');
      if (names !== undefined && names !== null && !isList) throw new Refusal('Pick the projects to start by name.');
      if (job) await agents.confirmPaidSend(event, job.projectPath, job.engine);
      return start(job, names ?? undefined);
    },
  };
}
