/*
 * Checks a film in three passes: the lint, a check of the project's files, and playing it in a
 * browser. Each later pass adds only what the earlier ones haven't told, and the browser is left
 * out when an error other than a missing file was found. What remains is reported in two sections,
 * and the film is fine when none of it is an error.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { LintFinding } from '@vantora/core/lint/finding.ts';
import { resolve } from 'node:path';
import { type ProjectProblem, checkProject } from '../film/checkProject.ts';
import { runFilm } from '../film/runFilm.ts';
import { type Command, textOf, warn } from './command.ts';
import { findingLines, lintFilm } from './lint.ts';

export const checkCommand: Command = {
  usage: 'check <folder>',
  help: 'Tells what keeps a film from playing.\nReads it as "vantora lint" does; where that finds no error, plays it in a browser too.',
  example: 'vantora check my-film',
  options: {
    composition: { type: 'string', short: 'c', value: 'PAGE', help: 'Another page of the project' },
    json: { type: 'boolean', help: 'The findings as JSON, in the sections "lint" and "runtime"' },
    'prepare-media': { type: 'boolean' }, // for the app's preview; this browser is given pictures of the real files
  },
  async run({ names: [folder = '.'], options, signal }) {
    const report = await checkFilmFolder(resolve(folder), textOf(options.composition) ?? FILM_PAGE, signal);
    const lines = findingLines([...report.lint.findings, ...report.runtime.findings]);
    const words = [...lines, ...(report.ok ? ['The film is ready to play.'] : [])];
    process.stdout.write(`${options.json ? JSON.stringify(report, null, 2) : words.join('\n')}\n`);
    // Warnings are printed but leave the exit code at 0.
    return report.ok ? 0 : 1;
  },
};

export async function checkFilmFolder(folder: string, composition: string, signal: AbortSignal) {
  const { findings: read } = await lintFilm(folder, composition);
  const wrong = await checkProject(folder, composition);
  // A problem counts as told when a lint message contains its path; one without a path never does.
  const isTold = ({ path }: ProjectProblem) => read.some(({ message }) => path !== undefined && message.includes(path));
  // A missing file is added unless it was told. Any other problem is added only where the lint
  // found no error at all.
  const more = wrong.filter((problem) => (problem.code === 'missing_file' ? !isTold(problem) : !read.some(isError)));
  const lint = [
    ...read,
    ...more.map(({ kind: _, path: _path, ...problem }): LintFinding => {
      // A missing timeline is only a warning, so the film is still played.
      return { ...problem, severity: problem.code === 'no_timeline' ? 'warning' : 'error', fixHint: '' };
    }),
  ];
  // What a script asks for is only missed by a browser; that is to be told in the same round as all other missing files.
  const plays = lint.every((finding) => !isError(finding) || MISSING.has(finding.code));
  const runtime = plays ? await runFilm({ folder, composition, signal, warn, playsWithHoles: true }) : [];
  // Measured against all of `wrong`, also what was held back above. The space after the path
  // matters: a problem with "a.png" drops "a.png is missing" but not a message about "a.png.bak".
  const isNews = ({ message }: LintFinding) =>
    !wrong.some(({ path }) => path !== undefined && message.startsWith(`${path} `));
  const played = runtime.filter(isNews);
  // Counted after the repeats are gone, so the number agrees with the findings listed.
  const errorCount = [...lint, ...played].filter(isError).length;
  return { ok: errorCount === 0, errorCount, lint: { findings: lint }, runtime: { findings: played } };
}

/**
 * Errors that still let the film be played. An error with a code that isn't in this set keeps the
 * browser from being started.
 */
const MISSING = new Set([
  'missing_file',
  'sub_composition_unusable',
  'audio_src_not_found',
  'texture_mask_asset_not_found',
]);
const isError = ({ severity }: LintFinding) => severity === 'error';
