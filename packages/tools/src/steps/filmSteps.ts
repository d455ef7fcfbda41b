/** The steps that the tool does, most of them with a browser, which a sandboxed shell cannot start. */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { reportText } from '../check/findingText.ts';
import type { CheckReport } from '../check/findings.ts';
import { keptInside, StepRefused } from './stepRefusal.ts';
import { withToolEvents } from './toolEvents.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { ENCODER_FLAGS } from '@vantora/studio-contracts/exports/encoderOptions.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { StepAnswer } from '@vantora/studio-contracts/runs/stepFiles.ts';
import { refuseTakenOutput } from '@vantora/studio-server/files/renderOutputs.ts';
import {
  planSnapshots,
  sheetOf,
  SNAPSHOT_OPTIONS,
  snapshotReport,
} from '@vantora/studio-server/preview/planSnapshots.ts';
import { mkdirInside, moveInside, removeInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { clearlyIn } from '../preview/clearlyIn.ts';
import type { Options } from './stepNeighbours.ts';
import { readdir, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join, resolve, sep } from 'node:path';
import { type MediaPreparer, prepareMedia } from './prepareMedia.ts';
import { answerWith, optionWords, readArguments, type Step, type StepParts, stepPath } from './stepArguments.ts';

type Values = Record<string, string | boolean | undefined>;

/**
 * Two hours, or 7,200,000 ms; handed on for `render` alone.
 */
const longestRenderMs = 2 * 60 * 60_000;

const [text, flag] = [{ type: 'string' }, { type: 'boolean' }] as const;
const [output, composition] = [
  { ...text, short: 'o' },
  { ...text, short: 'c' },
] as const;

/** All that an agent may hand on to the tool. */
const options = {
  check: { json: flag, composition, 'prepare-media': flag },
  render: {
    ...{ output, composition, json: flag, sdr: flag, hdr: flag, gpu: flag },
    ...{ format: text, fps: text, quality: text, resolution: text, workers: text, variables: text },
    ...Object.fromEntries(Object.values(ENCODER_FLAGS).map((name) => [name, text])),
  },
  capture: { output, json: flag, 'max-screenshots': text, timeout: text, 'skip-assets': flag, 'skip-vision': flag },
  gate: { project: text, json: flag },
  'media-treatment': { project: text, file: text, selector: text, grading: text, clear: flag, json: flag },
};

/**
 * Any error from `stat`, such as a missing path, counts as no.
 */
const isFile = (path: string) =>
  stat(path).then(
    (found) => found.isFile(),
    () => false,
  );

/**
 * The film and the page that a step is about. Without a name it is the film in whose folders the agent stands, which may
 * be one inside the run's own.
 */
async function filmOf(step: Step, [named, ...more]: string[], composition: string | undefined) {
  if (more.length > 0) throw new StepRefused('arguments', `${step.step}: name one folder at most.`);
  const folder = named === undefined ? await filmAround(step) : await stepPath(step, named);
  // A scene may also be named by its id.
  if (!/\.html?$/i.test(composition ?? '')) return { folder, composition };
  // A page is looked up from where the agent stands, or from the folder if one was named. Standing
  // in scenes/ of a film, `intro.html` becomes `scenes/intro.html`, with forward slashes on every
  // platform.
  const { inner } = await keptInside([folder], resolve(named === undefined ? step.cwd : folder, composition!));
  return { folder, composition: inner.split(sep).join('/') };
}

async function filmAround({ job: { projectPath }, cwd }: Step): Promise<Folder> {
  // It may also stand in a folder of its own, outside the project.
  let { inner } = await keptInside([projectPath], cwd).catch(() => ({ inner: '' }));
  // Climbs from a/b to a and then to the project itself. `dirname('a')` is `.`, which has to
  // become empty or the loop would never end. The project is the last resort, whether or not it
  // holds a film page.
  while (inner && !(await isFile(join(projectPath, inner, FILM_PAGE)))) inner = dirname(inner).replace(/^\.$/, '');
  return join(projectPath, inner);
}

/**
 * Runs the tool with the step's name, the target if there is one, and the options turned back into
 * words. It runs in the project's folder, not where the agent stands, so relative paths must be
 * resolved before they get here.
 */
async function runTool({ commands }: StepParts, step: Step, target: string | undefined, values: Values) {
  const given = optionWords(values);
  const { signal, onProgress, onStage } = step;
  // For other steps this is `false`, which spreads to nothing.
  const budget = step.step === 'render' && { budgetMs: longestRenderMs };
  return withToolEvents(step.toolContext, signal, async (env) => {
    const how = { env, cwd: step.job.projectPath, onProgress, onStage, ...budget };
    const end = await commands.run([step.step, ...(target === undefined ? [] : [target]), ...given], signal, how);
    // A run that ends without an exit code counts as failed.
    return { ...end, code: end.code ?? 1 };
  });
}

/** Where an agent may have the app write: its project, and the temporary folder. */
const placeOf = (step: Step, written: string) =>
  keptInside([step.job.projectPath, tmpdir()], resolve(step.cwd, written));

/**
 * While the tool works, the agent could put a link wherever it is to write. So it writes where the agent cannot, and the
 * app puts what it has made in its place.
 */
function runToolApart(
  parts: StepParts,
  step: Step,
  target: string,
  values: Values,
  { root, inner }: { root: string; inner: string },
): Promise<StepAnswer> {
  // The tool gets the same base name inside its own folder, so the file keeps its extension and
  // can be moved as it is.
  const place = join(root, inner);
  return parts.commands.withOwnFolder(async (own) => {
    const output = join(own, basename(place));
    // Puts the final folder wherever the tool names its private one, so that the agent reads paths
    // that exist for it. The replacement is a function because a `$` in a plain string would have
    // a special meaning.
    const placed = (words: string) => words.replaceAll(own, () => dirname(place));
    const onProgress = (words: string) => step.onProgress(placed(words));
    // `output` comes last, so it overrides the path that the agent asked for.
    const end = await runTool(parts, { ...step, onProgress }, target, { ...values, output });
    // Several stills under one name lie beside it; the root itself has nothing beside it.
    const [from, to] = place === root ? [output, '.'] : [own, dirname(inner)];
    // Only a successful run has its files moved; after a failure the place stays as it was.
    if (end.code === 0)
      for (const name of await readdir(from)) await moveInside(root, join(to, name), join(from, name));
    return { ...end, stdout: placed(end.stdout), stderr: placed(end.stderr) };
  });
}

/**
 * Serves both `check` and `lint`. It finds the film, collects a report for all of it or for one
 * page, and answers with code 0 only if that report is ok.
 */
export async function checkStep(parts: StepParts & { preparer: MediaPreparer }, step: Step): Promise<StepAnswer> {
  const { values, positionals } = readArguments(step.args, options.check);
  const { folder, composition: page } = await filmOf(step, positionals, values.composition);
  // Comes before the check, so that the check meets the film with its media prepared.
  if (step.step === 'check' && values['prepare-media']) await prepareMedia(parts.preparer, folder, step);
  const found = await (page === undefined ? checkWhole(parts, step, folder) : checkPage(parts, step, folder, page));
  const { error } = found as { error?: string | { message?: string } };
  // The error may be a string or an object with a message; if either is empty, the general
  // sentence is used.
  if (error !== undefined)
    throw new Refusal((typeof error === 'string' ? error : error.message) || `${step.step} printed no report`);
  // Reports are marked only for the job's own project; one about a film in a folder inside it goes
  // out as found.
  const report = folder === step.job.projectPath ? await parts.checks.mark(step.job.id, found, page) : found;
  return answerWith(values.json ? JSON.stringify(report, null, 2) : reportText(report), found.ok ? 0 : 1);
}

async function checkWhole(parts: StepParts, step: Step, folder: Folder): Promise<CheckReport> {
  step.onStage('lint');
  // Read first, here: a script that hangs the linter is stopped in time, and errors are told without a browser.
  const { timings: _, ...read } = await parts.lint(folder, step.signal);
  if (step.step === 'lint') return read;
  const { ok, errorCount, findings } = read;
  // With lint errors the browser is never started. The empty runtime list gives the report the
  // same shape as a full one.
  if (!ok) return { ok, errorCount, lint: { findings }, runtime: { findings: [] } };
  step.onStage('browser');
  return parts.commands.check(folder, step.signal);
}

function checkPage({ commands }: StepParts, { signal, step, onStage }: Step, folder: Folder, page: string) {
  // Both steps use the same command for a single page, and this flag tells them apart.
  const plays = step === 'check';
  onStage(plays ? 'browser' : 'lint');
  return commands.check(folder, signal, { page, plays });
}

/**
 * Takes stills of a film in one of two ways. For the job's own project the app makes each picture
 * and writes it; for a film in any other folder the tool does it in a folder of its own. Either
 * way, stale files go only after the new ones are in place.
 */
export async function snapshotStep(parts: StepParts, step: Step): Promise<StepAnswer> {
  const { values, positionals } = readArguments(step.args, SNAPSHOT_OPTIONS);
  const { folder: project, composition } = await filmOf(step, positionals, values.composition);
  const { signal } = step;
  const plan = await planSnapshots(project, step.cwd, { ...values, composition });
  const { page: path, type } = plan;
  const removeStale = async () => {
    // All places are resolved before the first removal, so one that is refused stops this before
    // anything is deleted.
    for (const { root, inner } of await Promise.all(plan.stale.map((file) => placeOf(step, file))))
      await removeInside(root, inner);
  };
  if (project !== step.job.projectPath) {
    // The result is not needed: the call refuses a still outside the permitted folders before the
    // tool is started.
    for (const { file } of plan.stills) await placeOf(step, file);
    const end = await runToolApart(parts, step, project, { ...values, composition }, await placeOf(step, plan.output));
    if (end.code === 0) await removeStale();
    return end;
  }
  const pictures: Uint8Array[] = [];
  for (const { seconds: at, file } of plan.stills) {
    const { root, inner } = await placeOf(step, file);
    step.onStage('still');
    // The page that the agent's tools look at is open already.
    const picture = await (path === FILM_PAGE
      ? parts.previews.look(project, signal, ({ page }) => page.pictureAt(clearlyIn(at, page.seconds), { type }))
      : parts.films.pictures.pictureOf({
          project: { id: projectIdOf(project), dir: project },
          path,
          at,
          type,
          signal,
          queue: 'agents',
        }));
    if (!picture) throw new Refusal(`There is no film in ${path}.`);
    await writeInside(root, inner, picture);
    // Pictures are kept in memory only if a sheet is to be made of them.
    if (plan.sheet) pictures.push(picture);
  }
  if (plan.sheet) {
    const { root, inner } = await placeOf(step, plan.sheet);
    await writeInside(root, inner, await sheetOf(plan, pictures));
  }
  await removeStale();
  return answerWith(snapshotReport(plan, values.json === true).trimEnd());
}

/**
 * Settles where the film goes before any work starts: the place must be permitted and not taken,
 * and its folder must exist. Only then does the tool render, apart from the project.
 */
export async function renderStep(parts: StepParts, step: Step): Promise<StepAnswer> {
  const { values, positionals } = readArguments(step.args, options.render);
  const { folder, composition } = await filmOf(step, positionals, values.composition);
  // Without --format, an output ending in .png means png and anything else mp4. This guess serves
  // the name and the check below; the tool is given a format only if the agent wrote one.
  const { output: written, format = /\.png$/i.test(written ?? '') ? 'png' : 'mp4' } = values;
  // For a folder `intro` this gives renders/intro.mp4, or renders/intro without an extension for
  // png.
  const usual = `renders/${basename(folder)}${format === 'png' ? '' : `.${format}`}`;
  // The usual place belongs to the film's folder, while a written one is resolved from where the
  // agent stands and may also lie in the temporary folder.
  const place = await (written === undefined
    ? keptInside([step.job.projectPath], resolve(folder, usual))
    : placeOf(step, written));
  const variables = values.variables && (await stepPath(step, values.variables, [tmpdir()]));
  await refuseTakenOutput(join(place.root, place.inner), format);
  // A file directly in the root has `.` as its folder, and there is nothing to create.
  if (dirname(place.inner) !== '.') await mkdirInside(place.root, dirname(place.inner));
  return runToolApart(parts, step, folder, { ...values, composition, variables }, place);
}

/** For commands that take options alone: they get the run's project, unless the agent names a folder in it. */
export async function projectStep(parts: StepParts, step: Step): Promise<StepAnswer> {
  const { values, positionals } = readArguments<Options>(step.args, options[step.step as 'gate' | 'media-treatment']);
  if (positionals.length > 0) throw new StepRefused('arguments', `${step.step}: it takes options alone.`);
  const project = typeof values.project === 'string' ? await stepPath(step, values.project) : step.job.projectPath;
  // Resolved from the chosen project, not from where the agent stands.
  const file = typeof values.file === 'string' && { file: await stepPath({ ...step, cwd: project }, values.file) };
  // The raw `project` is taken out because `others` is spread after the resolved one and would
  // overwrite it. The resolved file comes last for the same reason.
  const { project: _, ...others } = values;
  return runTool(parts, step, undefined, { project, ...others, ...file });
}

export async function captureStep(parts: StepParts, step: Step): Promise<StepAnswer> {
  const {
    values,
    positionals: [named = ''],
  } = readArguments(step.args, options.capture);
  const address = /^[a-z][a-z\d+.-]*:(?!\d)/i.test(named) ? named : `https://${named}`;
  if (!/^https?:\/\/[\w[]/i.test(address))
    throw new StepRefused(
      'arguments',
      'capture: name a website by its http or https address. Stills of a film: "vantora snapshot".',
    );
  // With an output the tool writes the files and they are moved into place; without one the app's
  // own capture runs and answers with its result.
  if (values.output !== undefined)
    return runToolApart(parts, step, address, values, await placeOf(step, values.output));
  const captured = await parts.commands.capture(address, step.signal);
  if ('failed' in captured) throw new Refusal(captured.failed);
  return answerWith(values.json ? JSON.stringify(captured, null, 2) : captured.next);
}
