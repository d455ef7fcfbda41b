/*
 * Checks the files that graphics name, and puts what is wrong into sentences; null or an empty
 * list means nothing was found. A path is first judged by its text alone, before the disk is
 * touched. A picture must then really lie in the assets folder once links are followed, while a
 * page is read and its clips and timeline are measured against the seconds its graphic has.
 */
import { elementsIn } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { timelineSeconds } from '@vantora/core/facts/compositionFacts.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { realpath } from 'node:fs/promises';
import { basename, dirname, join, sep } from 'node:path';
import { graphicsFolder } from '../projectPaths.ts';

/** `what` is checked: "path", "picture", "font file". */
export function pathProblem(path: string, what: string): string | null {
  // Only a whole step of ".." is refused, so "a..b.png" passes. The scheme pattern also catches a
  // drive letter such as "C:".
  const isPlain =
    path !== '' && !/[\\%\0]|^\/|^[a-z][a-z\d+.-]*:/i.test(path) && !path.split('/').some((step) => step === '..');
  return isPlain
    ? null
    : `its ${what} must be a path inside the project, with no leading /, scheme, .., backslash or % escape`;
}

const assets = 'assets';
const notInAssets = `its picture must be a file inside the project's ${assets} folder`;

export async function pictureProblem(project: Folder, path: string): Promise<string | null> {
  const problem = pathProblem(path, 'picture');
  if (problem) return problem;
  const steps = path.split('/');
  // The empty step refuses "assets/" and "assets//a.png".
  if (steps[0] !== assets || steps.length < 2 || steps.includes('')) return notInAssets;
  // Without an assets folder this is undefined, and the picture is refused.
  const inside = await realpath(join(project, assets)).catch(() => undefined);
  const real = await nearest(join(project, path));
  // The separator keeps a neighbour such as "assets-old" from passing as "assets". Being equal is
  // fine: it happens when the picture's own folder does not exist yet.
  return inside !== undefined && (real === inside || real.startsWith(inside + sep))
    ? null
    : `${notInAssets}, not a link out of it`;
}

/** Where the file really lies, or would. */
async function nearest(path: string): Promise<string> {
  // A missing file makes realpath fail, so the search climbs to the nearest parent that exists,
  // and ends at the root, which is its own parent.
  return realpath(path).catch(() => (dirname(path) === path ? path : nearest(dirname(path))));
}

const toleranceSeconds = 0.1;

/** What keeps a page that an agent has written from being a graphic of these seconds. */
export async function portedProblems(project: Folder, path: string, seconds: Seconds): Promise<string[]> {
  const problem = pathProblem(path, 'path');
  if (problem) return [problem];
  if (!path.endsWith('.html')) return ['it must be an .html file'];
  // The prefix is enough because pathProblem has already refused every ".." step.
  if (!path.startsWith(`${graphicsFolder}/`))
    return [`it must be a file in ${graphicsFolder}/ of the project this runs from; edit nothing outside that folder`];
  try {
    return pageProblems(String(await readInside(project, path)), basename(path, '.html'), seconds);
  } catch (failure) {
    const { code, message } = failure as NodeJS.ErrnoException;
    return [`the file cannot be read (${code ?? message}); write it first`];
  }
}

function pageProblems(text: string, name: string, seconds: Seconds): string[] {
  // Comments go first, so that a template inside one is not taken for the real one.
  const html = text.replaceAll(/<!--[^]*?-->/g, '');
  // The match is greedy and runs to the last closing tag, which keeps nested templates whole.
  const template = /<template\b[^>]*>([^]*)<\/template\s*>/i.exec(html)?.[1];
  if (template === undefined) return ['it has no <template>; a ported graphic is a sub-composition inside one'];
  const elements = [...elementsIn(parseComposition(template).documentElement)];
  const longest = seconds + toleranceSeconds;
  const problems: string[] = [];
  if (!elements.some((element) => element.getAttribute(ATTRIBUTE.compositionId) === name))
    problems.push(`its <template> has no element with data-composition-id="${name}", the file's name`);

  let end = 0;
  for (const element of elements) {
    const source = element.getAttribute(ATTRIBUTE.compositionSrc);
    if (source !== null && pathProblem(source, 'path'))
      problems.push(`its data-composition-src "${source}" is not a path inside the project`);
    const duration = element.getAttribute(ATTRIBUTE.duration);
    if (duration === null) continue;
    // Plain decimals only: "1e3" and "-2" are reported. A start that is missing or no number
    // counts as 0. A start of 2 with a duration of 3.5 ends at 5.5, too late for a graphic of 5 s,
    // which allows 5.1.
    if (/^\d+(?:\.\d+)?$/.test(duration.trim()))
      end = Math.max(end, (Number(element.getAttribute(ATTRIBUTE.start)) || 0) + Number(duration));
    else problems.push(`a clip's data-duration "${duration}" is not a number of seconds; write it as one`);
  }
  const past = (last: Seconds) => `ends at ${round(last)} s, past the graphic's ${round(seconds)} s; shorten it`;
  if (end > longest) problems.push(`a clip in it ${past(end)}`);
  const timeline = timelineSeconds(template, parseComposition(template)) ?? 0;
  if (timeline > longest) problems.push(`its timeline ${past(timeline)}`);
  return problems;
}

/**
 * For the messages only; the comparisons use the exact seconds.
 */
const round = (seconds: Seconds) => Math.round(seconds * 100) / 100;
