import type { Folder } from '@vantora/studio-contracts/units.ts';
import { engineLabel, factsOf } from '@vantora/agents/engines.ts';
import { LaunchRefusal } from '@vantora/agents/launch/launch.ts';
import { projectCode } from '@vantora/agents/launch/projectCode.ts';
import { setTimeout as wait } from 'node:timers/promises';

import type { JobRecord } from './jobRecord.ts';
import { askRunApproval } from './runApproval.ts';

type Access = 'auto' | 'full';

export interface WaitParts {
  environment: (engine: string, project: Folder) => Promise<NodeJS.ProcessEnv>;
  /** What the person allows agents to do without asking. */
  access: () => Promise<Access>;
  /** Asks for full access, and saves a yes. */
  askFullAccess?: (agent: string) => Promise<boolean>;
  /** Another program that has the project's history open. */
  holderOf?: (project: Folder) => Promise<JobRecord['heldBy']>;
  publish: (job: JobRecord) => void;
  /** All jobs in the order in which they were sent. */
  jobs: () => JobRecord[];
}

const holderPollMs = 500;

/** Ends a wait at a stop; what was waited for goes on by itself. */
export async function unlessStopped<Result>(work: Promise<Result>, signal: AbortSignal): Promise<Result> {
  signal.throwIfAborted();
  const over = new AbortController();
  const stopped = new Promise<never>((_, fail) => {
    signal.addEventListener('abort', () => fail(signal.reason as Error), { signal: over.signal });
  });
  return Promise.race([work, stopped]).finally(() => over.abort());
}

/** What a run may have to wait for before its agent starts. */
export function createLaunchWaits(parts: WaitParts) {
  const { access: saved, askFullAccess, environment, holderOf, jobs, publish } = parts;
  let asking: Promise<boolean> | undefined;
  /** Code of projects that the person lets run, until it changes or the app ends. */
  const allowed = new Set<string>();

  return {
    /** Only a request of the person's own leads to the question, and runs at the same time share it. */
    async access({ own, engine, from, trigger }: JobRecord): Promise<Access> {
      const access = await saved().catch((cause: unknown) => {
        const message =
          'Vantora could not read what agents are allowed to do, so nothing ran. Choose it again in Settings.';
        throw new LaunchRefusal(message, { kind: 'access-unreadable' }, { cause });
      });
      if (access === 'full' || !factsOf(engine)?.fullAccessOnly) return access;
      const label = engineLabel(engine);
      if (askFullAccess && !from && !trigger) {
        asking ??= askFullAccess(label).finally(() => (asking = undefined));
        if (await unlessStopped(asking, own.stopping.signal)) return 'full';
      }
      throw new LaunchRefusal(`${label} works only with full access. Allow it in Settings, or choose another agent.`, {
        kind: 'needs-full-access',
        needsFullAccess: true,
      });
    },

    /** What comes with a project may be anybody's, and some agents run it by themselves. */
    async projectCode({ engine, id, own, projectPath }: JobRecord): Promise<void> {
      const code = await projectCode(engine, projectPath, () => environment(engine, projectPath));
      if (!code || allowed.has(code.stamp)) return;
      const label = engineLabel(engine);
      const [place = '', ...more] = code.places;
      const named = more.length ? `${place} and ${more.length} more` : place;
      const why =
        engine === 'opencode'
          ? 'OpenCode runs the plugins of a project as it starts, and this one brings some'
          : `You once told ${label} to trust this folder, so it runs what the project brings to start with it`;
      const question = {
        header: engine === 'opencode' ? 'Plugins' : 'Programs',
        question: `${why}: ${named}. Let them run only if you know who wrote them.`,
        yes: { label: 'Let them run' },
      };
      const table = { find: (job: string) => jobs().find((other) => other.id === job), publish };
      const answer = own.request.hidden ? 'declined' : await askRunApproval(table, id, question);
      own.stopping.signal.throwIfAborted();
      if (answer === 'approved') return void allowed.add(code.stamp);
      const message = `${label} did not start, because it would run ${named}, which comes with this project. Choose another agent, or send the request again and let it run.`;
      throw new LaunchRefusal(message, { failureKind: `${engine}-folder-starts` });
    },

    async untilFree(job: JobRecord): Promise<void> {
      if (job.kind === 'onboarding') return;
      const { notice } = job;
      try {
        for (let holder = await holderOf?.(job.projectPath); holder; holder = await holderOf?.(job.projectPath)) {
          if (holder.name !== job.heldBy?.name) {
            job.heldBy = holder;
            job.notice = `This project is open in ${holder.name}. It runs once that closes.`;
            publish(job);
          }
          await wait(holderPollMs, undefined, { signal: job.own.stopping.signal });
        }
      } finally {
        if (job.heldBy) publish(Object.assign(job, { heldBy: undefined, notice }));
      }
    },
  };
}
