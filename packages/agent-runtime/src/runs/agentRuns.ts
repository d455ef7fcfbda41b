import { isAtWork, isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { randomUUID } from 'node:crypto';

import type { AgentEnvironment } from '../agents/environment/agentEnvironment.ts';
import { createChatProcesses } from '../agents/processes/chatProcesses.ts';
import { createJobControls } from './jobControls.ts';
import { closedFailure, createJobLog, restoreJobs } from './jobLog.ts';
import type { JobRecord } from './jobRecord.ts';
import { createJobTable } from './jobTable.ts';
import { type RunnerParts, createRunner } from './runner.ts';

export interface AgentRunsParts extends Pick<
  RunnerParts,
  'history' | 'access' | 'isForeign' | 'tools' | 'guides' | 'afterTurn' | 'raise' | 'terms' | 'heard'
> {
  environment: Pick<AgentEnvironment, 'get'>;
  /** Tells this computer from those that a project's folder may come from. */
  computer: () => Promise<string>;
}

/** Requests to agents, from the person's words to the ended run. */
export function createAgentRuns({ computer, ...parts }: AgentRunsParts) {
  const chats = createChatProcesses();
  const log = createJobLog(computer);
  const restored = new Map<Folder, Promise<void>>();
  const table = createJobTable({ run: (job: JobRecord) => runner.run(job), log });
  const { publish, publishSoon, all: jobs } = table;
  const runner = createRunner({ ...parts, chats, log, jobs, publish, publishSoon });

  async function restore(project: Folder) {
    for (const job of await restoreJobs(project, await computer())) {
      const isCopy = (table.find(job.id)?.projectPath ?? project) !== project;
      table.add(isCopy ? { ...job, id: randomUUID(), _logId: job.id } : job);
    }
  }

  return {
    table,
    chats,
    controls: createJobControls(table),
    /** The job that the agent with this right to the tools works on now. */
    jobOfTools: (key: string) => table.all().find((job) => job._toolsKey === key && isAtWork(job)),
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
    /** The project's folder lies elsewhere now, or nowhere. Nothing works in it while it moves. */
    moved(from: Folder, to: Folder | undefined) {
      const opening = restored.get(from);
      restored.delete(from);
      if (to === undefined) return table.forget(from);
      if (opening) restored.set(to, opening);
      table.move(from, to);
    },
    /** Ends every run of a project that goes away, or of the app that quits. Settles when nothing is left. */
    async end(project?: Folder): Promise<void> {
      if (project === undefined) table.close();
      const by = project === undefined ? 'quit' : 'project-removed';
      for (const job of table.all()) {
        if ((project ?? job.projectPath) !== job.projectPath || !isLive(job)) continue;
        if (by === 'quit' && job.kind === 'run' && isAtWork(job)) job.cutOff = true;
        table.cancel(job.id, { by, ...(by === 'quit' && { failure: closedFailure(job) }) });
      }
      await Promise.all([table.quiet(project), chats.close(project)]);
      await log.written();
    },
  };
}

export type AgentRuns = ReturnType<typeof createAgentRuns>;
