import { isAtWork, isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';

import type { AgentEnvironment } from '../agents/environment/agentEnvironment.ts';
import { createChatProcesses } from '../agents/processes/chatProcesses.ts';
import { createJobControls } from './jobControls.ts';
import { createJobLog, restoreJobs } from './jobLog.ts';
import type { JobRecord } from './jobRecord.ts';
import { createJobTable } from './jobTable.ts';
import { type RunnerParts, createRunner } from './runner.ts';

export interface AgentRunsParts extends Pick<RunnerParts, 'history' | 'access' | 'openTools' | 'closeTools'> {
  environment: Pick<AgentEnvironment, 'get'>;
  /** Where a project's folder was before it was moved on this computer. */
  formerPaths?: (project: Folder) => Promise<Folder[]>;
}

/** Requests to agents, from the person's words to the ended run. */
export function createAgentRuns({ formerPaths, ...parts }: AgentRunsParts) {
  const chats = createChatProcesses();
  const log = createJobLog();
  const restored = new Map<Folder, Promise<void>>();
  const table = createJobTable({ run: (job: JobRecord) => runner.run(job), record: log.record });
  const { publish, publishSoon, all: jobs } = table;
  const runner = createRunner({ ...parts, chats, log, jobs, publish, publishSoon });

  async function restore(project: Folder) {
    const former = (await formerPaths?.(project)) ?? [];
    for (const job of await restoreJobs({ project, formerPaths: former })) table.add(job);
  }

  return {
    table,
    chats,
    controls: createJobControls(table),
    /** Brings back the project's ended jobs, once; whoever lists or adds jobs waits for it. */
    open(project: Folder): Promise<void> {
      const opening = restored.get(project) ?? restore(project);
      restored.set(project, opening);
      return opening;
    },
    /** Starts the agent of a project's chat ahead of the next request, with what the last one chose. */
    async warm(project: Folder, engine: string, chatStart?: JobRecord['chatStart']): Promise<void> {
      if (engine !== 'claude' || table.hasActive(project)) return;
      const last = table.all().findLast((job) => job.projectPath === project && job.engine === engine);
      const { effort, fast, model } = last ?? {};
      const next = { id: '', kind: 'run', projectPath: project, engine, effort, fast, model, chatStart };
      await runner.warm(next as JobRecord);
    },
    /** Ends every run of a project that goes away, or of the app that quits. Settles when nothing is left. */
    async end(project?: Folder): Promise<void> {
      if (project === undefined) table.close();
      const by = project === undefined ? 'quit' : 'project-removed';
      for (const job of table.all()) {
        if ((project ?? job.projectPath) !== job.projectPath || !isLive(job)) continue;
        if (by === 'quit' && job.kind === 'run' && isAtWork(job)) job.cutOff = true;
        table.cancel(job.id, { by });
      }
      await Promise.all([table.quiet(project), chats.close(project)]);
      await log.written();
    },
  };
}

export type AgentRuns = ReturnType<typeof createAgentRuns>;
