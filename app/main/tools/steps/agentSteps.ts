/*
 * Carries out check, lint, snapshot and history for the command that an agent runs in its shell.
 * begin serves a folder for the run with a fresh token, and the requests arriving there go to
 * perform, which finds the current job, makes sure that the command was called from within the
 * project and picks the step. end stops the serving. The map of open folders links the two by the
 * run's key, while one gate is shared by all runs.
 */
import type { RunEndpoints } from '@vantora/agent-runtime/agents/commandLines/runOptions.ts';
import { createStepGate } from '@vantora/agent-runtime/tools/steps/stepGate.ts';
import { serveStepFolder } from '@vantora/agent-runtime/tools/steps/stepFolder.ts';
import { reportText } from '@vantora/agent-runtime/tools/check/findingText.ts';
import { projectIdOf } from '@vantora/agent-runtime/projects/projectId.ts';
import type { JobRecord } from '@vantora/agent-runtime/runs/jobRecord.ts';
import {
  type StepAnswer,
  stepFolderVariable,
  type StepRequest,
  stepTokenVariable,
} from '@vantora/studio-contracts/runs/stepFiles.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject, writeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomBytes } from 'node:crypto';
import { readdir, realpath, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, extname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { clearlyIn } from '../preview/words.ts';
import { runHistoryStep } from './historyStep.ts';
import { readArguments, type StepParts } from './stepArguments.ts';

/** What the `vantora` command of a running agent leaves to the app, which has a browser open and knows the turn. */
export function createAgentSteps(parts: StepParts) {
  const { agents, checks, lint, previews, studio } = parts;
  const gate = createStepGate();
  const open = new Map<string, Promise<() => Promise<void>>>();

  async function check(
    job: JobRecord,
    project: Folder,
    { args }: StepRequest,
    signal: AbortSignal,
  ): Promise<StepAnswer> {
    const { values } = readArguments(args, { json: { type: 'boolean' }, composition: { type: 'string' } });
    // Timings are taken out so that they get neither into the marked report nor into what is
    // printed.
    const { timings: _, ...result } = await lint(project, signal);
    const report = await checks.mark(job.id, result);
    const stdout = values.json ? JSON.stringify(report, null, 2) : reportText(report);
    // The exit code follows the lint result, not the marked report, so a script can rely on 1 for
    // a project that did not pass.
    return { stdout: `${stdout}\n`, stderr: '', code: result.ok ? 0 : 1 };
  }

  async function snapshot(project: Folder, { args, cwd }: StepRequest, signal: AbortSignal): Promise<StepAnswer> {
    const { values } = readArguments(args, {
      at: { type: 'string' },
      output: { type: 'string', short: 'o' },
      composition: { type: 'string' },
    });
    const moments = (values.at ?? '0').split(',').map(Number);
    // Written as a negation so that NaN is caught too: "1,abc" becomes 1 and NaN, and NaN >= 0 is
    // false. Negative times and more than 40 pictures are refused before any is taken.
    if (moments.some((seconds) => !(seconds >= 0)) || moments.length > 40)
      throw new Refusal(`--at takes seconds with commas between them, not "${values.at}".`);
    const path = values.composition;
    if (path !== undefined) await insideProject(project, path);
    const output = resolve(cwd, values.output ?? `${basename(project)}.png`);
    const ending = extname(output) || '.png';
    // Cut by length and not with a negative index: for "shot" the extension is empty, and slice(0,
    // -0) would leave nothing of the name.
    const stem = output.slice(0, output.length - extname(output).length);
    const type = /^\.jpe?g$/i.test(ending) ? ('jpeg' as const) : ('png' as const);
    const id = projectIdOf(project);
    // Without a composition the picture comes from the agents' preview of the project, at a time
    // fitted to the length of the page. With one it is made from that file, and may turn out to be
    // nothing.
    const takePicture = (at: number) =>
      path === undefined
        ? previews.look(project, signal, ({ page }) => page.pictureAt(clearlyIn(at, page.seconds), { type }))
        : studio.pictures.pictureOf({ project: { id, dir: project }, path, at, type, signal, lane: 'agents' });
    const written: string[] = [];
    // One after the other. If a later moment fails, the pictures written before it stay on disk.
    for (const at of moments) {
      const picture = await takePicture(at);
      if (!picture) throw new Refusal(`There is no film in ${path}.`);
      // With -o shot.jpg, one moment gives shot.jpg, while --at 1,2.5 gives shot-1s.jpg and
      // shot-2.5s.jpg.
      const file = moments.length === 1 ? stem + ending : `${stem}-${at}s${ending}`;
      await writePicture(project, file, picture);
      written.push(file);
    }
    return { stdout: `${written.join('\n')}\n`, stderr: '', code: 0 };
  }

  async function perform(key: string, request: StepRequest, signal: AbortSignal): Promise<StepAnswer> {
    const job = agents.jobOfTools(key);
    if (!job) throw new Refusal(`${request.step}: no turn is working on this run.`);
    const { projectPath: project } = job;
    const cwd = await realpath(request.cwd).catch(() => request.cwd);
    // The step ends with its own request or with the stop of the job, whichever comes first.
    const whole = AbortSignal.any([signal, job._stop.signal]);
    // Both sides are resolved through symbolic links first. Otherwise a project reached by a link
    // would seem to lie outside itself.
    if (!isWithin(await realpath(project), cwd))
      throw new Refusal(`${request.step}: ${cwd} lies outside this run's project, ${project}.`);
    switch (request.step) {
      case 'check':
      case 'lint':
        return check(job, project, request, whole);
      case 'snapshot':
        return snapshot(project, { ...request, cwd }, whole);
      case 'history':
        return runHistoryStep(parts, job, request);
    }
  }

  return {
    /** The variables by which the agent's shell finds the app. A run without them asks the command itself. */
    async begin(key: string, project: Folder): Promise<Pick<RunEndpoints, 'env'>> {
      const runs = join(project, '.vantora', 'runs');
      await removeOld(runs);
      const folder = join(runs, key);
      const token = randomBytes(24).toString('base64url');
      const served = serveStepFolder({
        folder,
        token,
        gate,
        perform: (request, signal) => perform(key, request, signal),
      });
      // Stored before it is awaited, so that an end during the start still finds the promise and
      // stops the serving once it is up.
      open.set(key, served);
      try {
        await served;
        return { env: { [stepFolderVariable]: folder, [stepTokenVariable]: token } };
      } catch (failure) {
        // A run is not held up by this: the failure is noted and the agent starts without the
        // variables.
        noteError(failure, 'agentSteps');
        open.delete(key);
        return {};
      }
    },
    end(key: string) {
      void open.get(key)?.then((stop) => stop());
      open.delete(key);
    },
  };
}

const oldMs = 24 * 60 * 60_000;

/** Folders of runs that the app did not live to end. */
async function removeOld(runs: Folder): Promise<void> {
  for (const name of await readdir(runs).catch(() => [])) {
    // A folder may vanish between the listing and this look, for instance when its run ends. It is
    // skipped then.
    const facts = await stat(join(runs, name)).catch(() => undefined);
    if (facts && Date.now() - facts.mtimeMs > oldMs) await rm(join(runs, name), { recursive: true, force: true });
  }
}

const isWithin = (folder: Folder, path: string) => {
  // The folder itself counts as inside, with an empty relative path. For /film, the path /film2/a
  // gives ../film2/a and is outside, while a file named ..notes is inside, which is why the
  // separator is tested too. An absolute result means another drive on Windows.
  const inner = relative(folder, path);
  return inner !== '..' && !inner.startsWith(`..${sep}`) && !isAbsolute(inner);
};

/** An agent in a sandbox must not write through the app what it cannot write by itself. */
async function writePicture(project: Folder, file: string, picture: Uint8Array): Promise<void> {
  // Each place is tried as given and as resolved, because the working directory was resolved but
  // an absolute output path was not. The first root that holds the file is the one that
  // writeInside keeps the write to.
  for (const place of [project, tmpdir()])
    for (const root of new Set([place, await realpath(place)]))
      if (isWithin(root, file)) {
        await writeInside(root, relative(root, file), picture);
        return;
      }
  throw new Refusal(`A snapshot goes into the project or ${tmpdir()}, not to ${file}.`);
}
