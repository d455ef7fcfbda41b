import type { Folder } from '@vantora/studio-contracts/units.ts';
import { agentsOf } from '../agents/agentService.ts';
import { lintOf } from '../lint/lintService.ts';
import type { Host } from '../start/host.ts';
import { studioOf } from '../studio/studioService.ts';
import { pointBeforeTurn } from './check/beforeTurn.ts';
import { createTurnChecks } from './check/turnChecks.ts';
import { createAgentPreviews } from './preview/agentPreviews.ts';
import { createFilmQuestions } from './preview/askFilm.ts';

/** What several families of tools work with. */
export function createToolParts(host: Host) {
  const { cleanup } = host;
  const studio = studioOf(host);
  const agents = agentsOf(host);
  const lint = (project: Folder, signal: AbortSignal) => lintOf(host).lint({ project }, signal);
  const previews = createAgentPreviews(studio);
  cleanup.add(() => void previews.closeAll());
  const checks = createTurnChecks({
    lint,
    signatureOf: studio.signatureOf,
    table: agents.table,
    async asBefore(job, work) {
      const { projectPath: project } = job;
      const history = await studio.histories.historyOrNone(project);
      const point = history && pointBeforeTurn(history.list(), job);
      return point === undefined ? undefined : studio.past.show(project, point, ({ dir }) => work(dir));
    },
  });
  cleanup.add(checks.end);
  cleanup.add(agents.table.onEvent(({ job }) => checks.follow(job)));
  return {
    agents,
    studio,
    lint,
    previews,
    questions: createFilmQuestions(previews),
    checks,
    baselineOf: checks.baselineOf,
  };
}

export type ToolParts = ReturnType<typeof createToolParts>;
