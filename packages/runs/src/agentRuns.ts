import { isAtWork, isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { isEngine } from '@vantora/agents/engines.ts';
import { createChatProcesses } from '@vantora/agents/processes/chatProcesses.ts';
import { randomUUID } from 'node:crypto';

import { createHeldRequests } from './heldRequests.ts';
import { createJobControls } from './jobControls.ts';
import { closedFailure, createJobLog, restoreJobs, runsOfOriginal } from './jobLog.ts';
import { type JobRecord, newOwn } from './jobRecord.ts';
import { createJobTable } from './jobTable.ts';
import { type RunnerHost, createRunner } from './runner.ts';

export interface AgentRunsParts extends RunnerHost {
  /** A secret of this computer, by which it knows its own runs in a project's log. */
  computer: () => Promise<string>;
  /** Keys and tokens that agents hold. The log goes wherever its project goes, so it keeps none. */
  secrets?: (job: JobRecord) => Iterable<string>;
  /** Where the person's answers in a project are kept: a place that its agents can read and not write. */
  answersFile?: (project: Folder) => Promise<string>;
}

/** Requests to agents, from the person's words to the ended run. */
export function createAgentRuns({ answersFile, computer, secrets, ...host }: AgentRunsParts) {
  const chats = createChatProcesses();
  const log = createJobLog({ secret: computer, hidden: secrets, answersFile });
  const restored = new Map<Folder, Promise<void>>();
  const table = createJobTable({ run: (job: JobRecord) => runner.run(job), log });
  const { publish, publishSoon, transfer, all: jobs } = table;
  const controls = createJobControls(table, log);
  const held = createHeldRequests(table, (job) => controls.continue(job.id));
  const { takeHeldNotes } = controls;
  const runner = createRunner({
    ...host,
    chats,
    log,
    jobs,
    publish,
    publishSoon,
    transfer,
    takeHeldNotes,
    onSettled: held.hold,
  });
  // A newer request takes the place of one that was held back.
  table.onEvent(({ job }) => job.activity === 'Starting' && held.look());

  async function restore(project: Folder) {
    const { highestNumber, jobs: logged } = await restoreJobs(project, await computer());
    table.noteNumber(project, highestNumber);
    const ofOriginal = await runsOfOriginal(project, logged);
    for (const job of logged) {
      // The original's agent must never hear what is said in the copy, which goes on from the words.
      if (ofOriginal.has(job.id)) job.sessionId = undefined;
      const isCopy = (table.find(job.id)?.projectPath ?? project) !== project;
      // What was to go on does so in the project that it was asked for.
      if (isCopy || job.own.logged.writtenIn !== project) {
        job.heldUntil = undefined;
        job.own.logged.reopens = false;
      }
      if (isCopy) {
        job.own.logged.id = job.id;
        job.id = randomUUID();
      }
      table.add(job);
    }
  }

  /** Brings back the project's ended jobs, once; whoever lists or adds jobs waits for it. */
  function open(project: Folder): Promise<void> {
    const opening =
      restored.get(project) ??
      restore(project).catch((failure: unknown) => {
        restored.delete(project); // the next call tries again
        throw failure;
      });
    restored.set(project, opening);
    return opening;
  }

  /** Ends every run of a project that goes away, or of the app that quits. Settles when nothing is left. */
  async function end(project?: Folder): Promise<void> {
    if (project === undefined) {
      table.close();
      held.stop();
    }
    const by = project === undefined ? 'quit' : 'project-removed';
    for (const job of table.all()) {
      if (!isLive(job) || (project && ![job.projectPath, job.movedFrom].includes(project))) continue;
      if (by === 'quit' && job.kind === 'run' && isAtWork(job)) job.cutOff = job.own.logged.reopens = true;
      table.cancel(job.id, { by, ...(by === 'quit' && { failure: closedFailure(job) }) });
    }
    await Promise.all([table.quiet(project), chats.close(project)]);
    await Promise.all([chats.close(project), log.written()]);
  }

  return {
    table,
    chats,
    controls,
    held: { cancel: held.cancel, look: held.look },
    /** The job that the agent with this right to the tools works on now. */
    jobOfTools: (key: string) => table.all().find((job) => job.own.agent.toolsKey === key && isAtWork(job)),
    open,
    /** The agent of a job has opened another project, and the request goes on there. Refuses with the reason. */
    async moveTurn(job: JobRecord, project: Folder, chatStart?: JobRecord['chatStart']): Promise<void> {
      await open(project);
      if (!job.own.moveTo) throw new Refusal('This request has ended.');
      await job.own.moveTo(project, chatStart);
    },
    /** The person has opened the project: what the quit cut off goes on, and what a limit held back once it may. */
    carryOn(project: Folder) {
      held.look();
      for (const job of jobs().filter(({ own, projectPath }) => own.logged.reopens && projectPath === project)) {
        job.own.logged.reopens = false;
        table.keep(job);
        // Once is enough: a request that the app is closed over again and again may be the reason.
        if (!job.continues && !job.trigger) controls.continue(job.id);
      }
    },
    /** Starts the agent of a project's chat ahead of the next request, with what the last one chose. */
    async warm(
      project: Folder,
      next: Pick<JobRecord, 'engine' | 'chatStart' | 'model' | 'effort' | 'fast'>,
    ): Promise<void> {
      if (!isEngine(next.engine) || table.hasActive(project)) return;
      const last = table
        .all()
        .findLast((job) => job.projectPath === project && job.engine === next.engine && !job.own.request.hidden);
      const { effort, fast, model } = last ?? next;
      const job = {
        ...next,
        id: '',
        kind: 'run',
        projectPath: project,
        effort,
        fast,
        model,
        own: newOwn(),
      };
      await runner.warm(job as JobRecord);
    },
    /** The project's folder lies elsewhere now, or nowhere. Nothing works in it while it moves. */
    moved(from: Folder, to: Folder | undefined) {
      const opening = restored.get(from);
      restored.delete(from);
      if (to === undefined) {
        // Requests that wait for the person's word end as well: the project that they are about is gone.
        void end(from)
          .catch((failure: unknown) => noteError(failure, 'projectRemoved'))
          .then(() => table.forget(from));
        return;
      }
      if (opening) restored.set(to, opening);
      table.move(from, to);
    },
    end,
  };
}

export type AgentRuns = ReturnType<typeof createAgentRuns>;
