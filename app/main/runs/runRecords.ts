/*
 * Builds the keepers of what is recorded about runs: telemetry, traces and secrets. They lean on
 * each other, as traces take figures from telemetry and the values to hide from secrets. For each
 * turn the watch joins telemetry and trace into one listener, so the runner has a single one to
 * feed and to end.
 */
import type { JobTable } from '@vantora/runs/jobTable.ts';
import { createRunSecrets } from '@vantora/runs/trace/runSecrets.ts';
import { createRunTraces } from '@vantora/runs/trace/runTraces.ts';
import { createRunTelemetry } from '@vantora/runs/usage/runTelemetry.ts';
import type { WatchTurn } from '@vantora/runs/turnWatch.ts';
import type { Shell } from '@vantora/shell/types.ts';
import manifest from '../../../package.json' with { type: 'json' };
import type { AgentService } from '../agents/agentService.ts';
import type { Host } from '../host.ts';

/**
 * Adds up processor seconds by kind of process. Two GPU processes with 1.5 and 2 seconds give 3.5;
 * no such process gives undefined, which stays apart from a measured 0.
 */
async function readCpu(shell: Shell) {
  const processes = await shell.windows.processes();
  const secondsOf = (kind: string) => {
    const own = processes.filter(({ type }) => type.toLowerCase() === kind);
    return own.length ? own.reduce((sum, { cpuSeconds }) => sum + cpuSeconds, 0) : undefined;
  };
  return { gpu: secondsOf('gpu'), renderer: secondsOf('renderer') };
}

/** Traces, figures and secrets of runs. */
export function createRunRecords(
  { joints, shell }: Pick<Host, 'joints' | 'shell'>,
  { envOf, guides, payer }: Pick<AgentService, 'envOf' | 'guides' | 'payer'>,
  find: JobTable['find'],
) {
  const telemetry = createRunTelemetry({
    find,
    account: payer,
    // Without anybody to answer, the words of a request are not told.
    mayTellWords: () => joints.ask('mayTellWords')?.() ?? false,
    appSkills: guides.ownNames,
    lessonOf: (project) => joints.ask('lessonOf')?.(project),
    markedAs: async (project) => joints.ask('workflowOf')?.(project),
    // A shell without windows has no processes to read, so the figures are left out.
    readCpu: async () => (shell.can('windows') ? readCpu(shell) : {}),
  });
  const secrets = createRunSecrets();
  const traces = createRunTraces({
    // They stay in the project. Nothing is sent anywhere until somebody has a place for it, and the person's yes.
    policy: async () => ({ record: process.env.VANTORA_RUN_TRACES !== 'off', upload: false }),
    appVersion: manifest.version,
    envOf,
    secretsOf: secrets.of,
    figuresOf: telemetry.figuresOf,
  });

  const watch: WatchTurn = async (job, start) => {
    // The keys of the engine's environment are made known before the trace of the turn begins, so
    // that it has them from its first line.
    secrets.addKeys(await envOf(job.engine));
    // Either watcher may be absent for a job; the rest of the code then works with a shorter list.
    const all = [telemetry.watch(job), await traces.watch(job, start)].filter((one) => one !== undefined);
    return {
      line: (text) => all.forEach((one) => one.line(text)),
      stderr: (chunk) => all.forEach((one) => one.stderr(chunk)),
      event: (event) => all.forEach((one) => one.event(event)),
      // Both are ended side by side, and the turn's end waits until each is through.
      async end() {
        await Promise.all(all.map((one) => one.end()));
      },
    };
  };
  return { telemetry, traces, watch, secrets };
}
