/*
 * Serves the steps that a running agent's shell asks of the app. For each run, begin makes a
 * folder inside the project, serves it and returns the variables that lead the shell there; end
 * stops the serving. A request arrives through the served folder at perform, which finds the run's
 * job by its key, checks the working folder and hands over to the step's own function. The map of
 * served folders links begin, end and the removal of old folders, and one gate is shared by every
 * run.
 */
import type { RunEndpoints } from '@vantora/agents/commandLines/runOptions.ts';
import { momentBundleStep } from '@vantora/tools/library/momentBundle.ts';
import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import { agentOf } from '@vantora/runs/usage/runFields.ts';
import { serveStepFolder, type StepProgress } from '@vantora/tools/steps/stepFolder.ts';
import { createStepGate } from '@vantora/tools/steps/stepGate.ts';
import { keptInside, StepRefused } from '@vantora/tools/steps/stepRefusal.ts';
import { toolsLiveOf } from '@vantora/tools/steps/toolsLive.ts';
import {
  type StepAnswer,
  stepFolderVariable,
  type StepRequest,
  stepTokenVariable,
} from '@vantora/studio-contracts/runs/stepFiles.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createPlayableCopies } from '@vantora/studio-server/media/playableCopies.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { StepNeighbours } from '@vantora/tools/steps/stepNeighbours.ts';
import { randomBytes } from 'node:crypto';
import { readdir, realpath, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { turnMediaTools } from '../agents/turnMediaTools.ts';
import { projectsOf } from '../projects/projectService.ts';
import { rendersOf } from '../exports/renderService.ts';
import { cliEnvironment } from '../vantoraCli.ts';
import type { Host } from '../host.ts';
import type { ToolParts } from './toolParts.ts';
import { momentBundlesOf } from './momentBundles.ts';
import {
  mediaToolsStep,
  noMediaTools,
  openProjectStep,
  type StepNotice,
  transcribeStep,
} from '@vantora/tools/steps/appSteps.ts';
import { captureStep, checkStep, projectStep, renderStep, snapshotStep } from '@vantora/tools/steps/filmSteps.ts';
import { runHistoryStep } from '@vantora/tools/steps/historyStep.ts';
import type { Step, StepParts } from '@vantora/tools/steps/stepArguments.ts';

/** How long a step waits for a browser that is still being fetched. */
const browserPatienceMs = 45_000;
/** While the app works for an agent, its silence is no hang; the command gives a render up after this time. */
const longestStepMs = 130 * 60_000;
/**
 * One day: a folder last modified 25 hours ago may go, one of 23 hours stays.
 */
const oldMs = 24 * 60 * 60_000;

/** What the `vantora` command of a running agent leaves to the app, which has a browser open and knows the turn. */
export function createAgentSteps(host: Host, parts: ToolParts) {
  const { runs } = parts;
  const gate = createStepGate();
  const { factsOf } = parts.films.media;
  // They lie in the project, where the preview finds them.
  const { copyOf } = createPlayableCopies({ factsOf, onError: (failure) => noteError(failure, 'prepareMedia') });
  // Both lint and check end up here with the same preparer; the difference is that check goes
  // through withBrowser first, while lint starts at once.
  const check = (own: StepParts, step: Step) => checkStep({ ...own, preparer: { factsOf, copyOf } }, step);
  // Holds the promise of the stop function, not the function itself, so that a run can be ended
  // while its folder is still being made.
  const served = new Map<string, Promise<() => Promise<void>>>();
  const neighbours = (): StepNeighbours => ({
    move: async (job, project) => runs.moveTurn(job, project, await runs.chatStore.current(project)),
    mediaTools: (_job, how) => turnMediaTools(host.paths, how),
    transcribe: host.joints.ask('transcribeFile'),
    async open(folder) {
      const path = await projectsOf(host).imports.homePathOf(folder);
      host.emit('projects:changed', { path });
      return path;
    },
  });

  /** The person sees on the request's card what a long step does; afterwards the card says what it said before. */
  async function withNotice(job: JobRecord, work: (told: StepNotice) => Promise<StepAnswer>) {
    // Read before the work can change it, because this is what the card goes back to unless the
    // work fails.
    const before = job.notice;
    let shown: string | undefined;
    let after = before;
    const show = (notice: string | undefined) => {
      job.notice = notice;
      runs.table.publish(job);
    };
    try {
      return await work({ tell: (notice) => show((shown = notice)), failed: (message) => (after = message) });
    } catch (failure) {
      after = (failure as Error).message;
      throw failure;
    } finally {
      // Puts the card back only if this step showed something and that text is still there; a
      // notice written by someone else meanwhile stays. If the card said A and the step showed B,
      // it returns to A, or to the failure's message when the step failed. A step that fails
      // without having shown anything leaves the card alone.
      if (shown !== undefined && job.notice === shown) show(after);
    }
  }

  // The work starts once the wait has resolved; if the wait rejects, the work never runs and the
  // step fails with that reason. It takes the step function as an argument so that check, render,
  // capture and gate share the same wait.
  async function withBrowser(step: Step, work: (parts: StepParts, step: Step) => Promise<StepAnswer>) {
    await rendersOf(host).browser.wait('agent_step', step.signal, browserPatienceMs);
    return work(parts, step);
  }

  async function perform(key: string, home: Folder, request: StepRequest, progress: StepProgress): Promise<StepAnswer> {
    const job = runs.jobOfTools(key);
    // Must come before the refusal below: without a job, this one step gets an ordinary answer
    // while the others are refused.
    if (!job && request.step === 'media-tools') return noMediaTools;
    if (!job) throw new StepRefused('no_turn', `${request.step}: no turn is working on this run`);
    // Links are resolved first, so that the folder is judged by where it really lies. A path that
    // cannot be resolved is judged as it was given.
    const cwd = await realpath(request.cwd).catch(() => request.cwd);
    // Two roots are accepted because they can differ: home is the project that the run began in,
    // while the job's projectPath is read afresh at each step and may have moved since.
    await keptInside([job.projectPath, home], cwd).catch((cause: unknown) => {
      throw new StepRefused(
        'stray_shell',
        `${request.step}: ${cwd} lies outside this run's project, ${job.projectPath}.`,
        { cause },
      );
    });
    // The order of the spreads matters: the resolved cwd replaces the one in the request, so the
    // steps below work with the path that was checked.
    const step = { ...request, ...progress, cwd, job };
    switch (step.step) {
      case 'lint':
        return check(parts, step);
      case 'check':
        return withBrowser(step, check);
      case 'snapshot':
        return snapshotStep(parts, step);
      case 'render':
        return withBrowser(step, renderStep);
      case 'capture':
        return withBrowser(step, captureStep);
      case 'history':
        return runHistoryStep(parts, job, request);
      case 'open':
        return openProjectStep(neighbours(), step);
      case 'transcribe':
        return withNotice(job, (told) => transcribeStep(neighbours(), step, told));
      case 'gate':
        return withBrowser(step, projectStep);
      case 'media-treatment':
        return projectStep(parts, step);
      case 'moment-bundle':
        return momentBundleStep(step, job.projectPath, momentBundlesOf(host), step.signal);
      case 'media-tools':
        return withNotice(job, ({ tell }) => mediaToolsStep(neighbours(), step, tell));
    }
  }

  return {
    /** The variables by which the agent's shell finds the app. A run without them asks the command itself. */
    async begin(key: string, project: Folder): Promise<Pick<RunEndpoints, 'env'>> {
      const token = randomBytes(24).toString('base64url');
      // Inside this callback `runs` is the path of the folder, not the run service from above.
      const making = mkdirInside(project, '.vantora/runs').then(async (runs) => {
        await removeOld(runs, served);
        return join(runs, key);
      });
      const serving = making.then((folder) =>
        serveStepFolder({
          folder,
          token,
          gate,
          // Looked up by key at each call instead of being kept, so the answer follows the job
          // that holds the key at that moment, or is undefined when there is none.
          turn() {
            const job = runs.jobOfTools(key);
            return job && { agent: agentOf(job.engine), stopped: job.own.stopping.signal };
          },
          toolsLive: () => toolsLiveOf(runs.jobOfTools(key)?.own.agent.turn?.pid?.()),
          perform(request, progress) {
            // Marks the run as being served for up to 130 minutes. perform is async, so even its
            // early refusals arrive as rejections and still reach `done`.
            const done = runs.controls.serving(runs.jobOfTools(key)?.id ?? '', longestStepMs);
            return perform(key, project, request, progress).finally(done);
          },
        }),
      );
      // Runs before the first await of begin, so the key is already in the map when removeOld
      // looks there, and this run's folder is spared.
      served.set(key, serving);
      try {
        await serving;
        return { env: { ...cliEnvironment(host), [stepFolderVariable]: await making, [stepTokenVariable]: token } };
      } catch (failure) {
        noteError(failure, 'agentSteps');
        // Failing to serve does not fail the run: begin reports it, notes whether the project
        // folder still exists, forgets the key and returns no variables.
        const left = await stat(project).then(
          () => 'kept',
          () => 'gone',
        );
        track('desktop_step_folder_missing', { kind: 'never_made', project: left, code: codeOf(failure) });
        served.delete(key);
        return {};
      }
    },
    end(key: string) {
      served
        .get(key)
        ?.then((stop) => stop())
        .catch(() => {}); // told by `begin`
      // The key goes at once, though stopping may still wait for the serving to be ready. From
      // then on removeOld may take the folder once it is old enough.
      served.delete(key);
    },
  };
}

/** Folders of runs that the app did not live to end. */
async function removeOld(runs: Folder, served: ReadonlyMap<string, unknown>): Promise<void> {
  // A folder that cannot be read counts as empty, and below an entry whose facts cannot be read is
  // left where it is.
  for (const name of await readdir(runs).catch(() => [])) {
    const facts = await stat(join(runs, name)).catch(() => undefined);
    if (facts && !served.has(name) && Date.now() - facts.mtimeMs > oldMs)
      await rm(join(runs, name), { recursive: true, force: true });
  }
}
