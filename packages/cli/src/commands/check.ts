import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { LintFinding } from '@vantora/core/lint/finding.ts';
import { resolve } from 'node:path';
import { checkProject } from '../film/checkProject.ts';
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
    return report.ok ? 0 : 1;
  },
};

export async function checkFilmFolder(folder: string, composition: string, signal: AbortSignal) {
  const { findings: read } = await lintFilm(folder, composition);
  const holes = read.some(isError) ? [] : await checkProject(folder, composition);
  const lint = [
    ...read,
    ...holes.map(({ kind: _, ...hole }): LintFinding => {
      return { ...hole, severity: hole.code === 'no_timeline' ? 'warning' : 'error', fixHint: '' };
    }),
  ];
  const runtime = lint.some(isError) ? [] : await runFilm({ folder, composition, signal, warn });
  const errorCount = [...lint, ...runtime].filter(isError).length;
  return { ok: errorCount === 0, errorCount, lint: { findings: lint }, runtime: { findings: runtime } };
}

const isError = ({ severity }: LintFinding) => severity === 'error';
