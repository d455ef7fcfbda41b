import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { elementsIn } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';
import type { VariableValues } from '../contract/variables.ts';
import { GENERATED_SCRIPT_ATTR, PAGE_FILE_ATTR } from '../marks.ts';
import { fileOfAddress, folderOf, PROJECT } from '../references/projectPaths.ts';
import { rebaseReferences } from '../references/rebaseReferences.ts';
import { deferScripts, measuresText } from './deferScripts.ts';
import { useLibraryFrom } from './libraryAddress.ts';
import { resolveMediaDurations } from './mediaAttributes.ts';
import { mountScenes } from './mountScenes.ts';
import { addMountScripts, addPageScripts } from './pageScripts.ts';
import { addMountStyles, addStyle, inlinePageSheets } from './pageStyles.ts';
import { createRenderBudget, ENTRY_PAGE, type RenderBudget } from './renderBudget.ts';
import { pinRootSizes, repairCompositionIds } from './repairPage.ts';
import { checkStaticContract, type StaticCheck } from './staticContract.ts';
import { applyVariables } from './variableScopes.ts';

/**
 * Turns a project's page and the sub-compositions that it mounts into the one page that previews and renders load.
 *
 *     <head>
 *       <meta name="vna-page" content="capture">     without content in a preview
 *       <script data-vna-runtime="1">…</script>      the runtime, before every other script
 *       <script data-vna-generated>…</script>        __timelines, __vnaVariables, getVariables() and, with mounts, __vnaMount()
 *       …the page's own head
 *       <style data-vna-mount="card">…</style>       the styles of a mounted file, once, scoped to its roots
 *     <body>
 *       <div data-composition-id="main" data-width data-height data-duration>
 *         <video id data-start data-duration data-end …>
 *         <div id="first" data-composition-src="scenes/card.html" data-start="2" data-duration="4"
 *              data-vna-mount="card-1" data-vna-host-composition-id="card">                       the host
 *           <div data-composition-id="card-1" data-vna-original-composition-id="card"
 *                data-composition-file="scenes/card.html">…</div>                                 its mounted root
 *       …the page's own scripts
 *       <script data-vna-generated>…</script>        the scripts of mounted files, each run once for each mount
 *
 * - Nothing is fetched at run time but media, fonts and outside scripts; all paths lead from the page's own folder.
 * - A mounted root has no `data-start`: it starts with its host, and the times inside it count from there.
 *   `createRuntimeStartTimeResolver` gives root seconds for every element.
 * - Each composition registers its paused timeline as `__timelines[ID]`, ID being the `data-composition-id` of the
 *   compiled page (scripts of a mount go on writing the id they know). The runtime seeks each on its root's own clock.
 * - Inside a mount, selectors, `document.querySelector…`, `getElementById`, `__vnaVariables` and `getVariables()` reach
 *   that mount alone.
 * - Where a script measures text, those of the body run only when the fonts are there (`deferScripts.ts`).
 * - Elements keep the ids of their file; where one had to be changed or made up, `data-vna-first-id` has the file's.
 */
export async function compilePage(html: string, project: ProjectFiles, options: CompileOptions): Promise<CompiledPage> {
  const { path = FILM_PAGE, budget = createRenderBudget() } = options;
  const time = (text: string, file: string) => resolveMediaDurations(text, probeFrom(project, folderOf(file)));

  const page = parseComposition(await time(html, path));
  if (page.openTemplate) {
    // A scene that is shown by itself; from here on the page is what a browser sees.
    page.openTemplate.before(...page.openTemplate.content!.childNodes);
    page.openTemplate.remove();
  }
  rebaseReferences(page.documentElement, { from: folderOf(path), to: PROJECT, has: project.has });
  await inlinePageSheets(page, path, project.readText, budget);
  if (path !== FILM_PAGE) page.documentElement.setAttribute(PAGE_FILE_ATTR, path);
  repairCompositionIds(page);
  pinRootSizes(page);
  budget.chargeElements(ENTRY_PAGE, [...elementsIn(page.documentElement)].length);
  const { mounts, problems } = await mountScenes(page, {
    path,
    budget,
    has: project.has,
    readText: project.readText,
    prepare: time,
  });
  const rebase = { to: PROJECT, ...(project.has && { has: project.has }) };
  const { rules, values, warnings } = applyVariables(page, options.variables ?? {}, { budget, rebase });

  addMountStyles(page, mounts, budget);
  if (rules.length > 0) addStyle(page, rules.join('\n'));
  if (options.libraryBase !== undefined) {
    // Before scripts are compared: two versions of the library are one from here on.
    const scripts = [...page.querySelectorAll('script'), ...mounts.flatMap(({ scene }) => scene.scripts)];
    useLibraryFrom(options.libraryBase, scripts);
  }
  addMountScripts(page, mounts, values, budget);

  if (measuresText(page)) deferScripts(page);

  const root = page.querySelector(`[${ATTRIBUTE.compositionId}]`);
  if (options.lottieScript && page.querySelector(`[${ATTRIBUTE.lottieSource}]`))
    page.head.prepend(page.createElement('script', { [GENERATED_SCRIPT_ATTR]: '' }, await options.lottieScript()));
  addPageScripts(page, {
    values: { ...values.get(page.documentElement), ...(root && values.get(root)) },
    warnings: [...problems.map((problem) => `[Vantora] ${problem}`), ...warnings],
    hasMounts: mounts.length > 0,
    runtimeScript: options.runtimeScript,
    capture: options.capture === true,
  });
  return {
    html: page.toString(),
    scenes: [...new Set(mounts.map(({ scene }) => scene.path))],
    problems,
    check: () => checkStaticContract(html, path),
  };
}

/** Paths are the project's own, with "/". */
export interface ProjectFiles {
  /** Null where the project has no such file. */
  readText: (path: string) => Promise<string | null>;
  /** Whether it is there; for a folder too, whose path then ends with a slash. */
  has?: (path: string) => boolean;
  /** Seconds of a media file; 0 where they cannot be told. */
  probeSeconds?: (path: string) => Promise<number>;
}

export interface CompileOptions {
  /** The page's own path. */
  path?: string;
  runtimeScript: string;
  /** The player of Lottie animations, for pages that show any. */
  lottieScript?: () => Promise<string>;
  /** Where the timeline library is served from; without it the page keeps the address it was written with. */
  libraryBase?: string;
  /** Values for the film's own variables. */
  variables?: VariableValues;
  /** For captures and renders. */
  capture?: boolean;
  budget?: RenderBudget;
}

export interface CompiledPage {
  html: string;
  /** Files that were mounted. */
  scenes: string[];
  /** What the page asks for and does not get, in whole sentences. */
  problems: string[];
  /** Lints the page as it was written: why it cannot be played, if so. Whoever asks decides whether to go on. */
  check: () => Promise<StaticCheck>;
}

function probeFrom({ probeSeconds, has }: ProjectFiles, folder: string) {
  return (
    probeSeconds &&
    (async (src: string) => {
      const file = fileOfAddress(src, { folder, has });
      return file ? probeSeconds(file.path) : 0;
    })
  );
}
