/*
 * Looks through a film page for mistakes and prints them as text or JSON, with exit code 1 when
 * the result is not ok. The command itself only joins two functions: lintFilm makes sure that the
 * page is there and gets the findings, and findingLines puts them into words. The gate uses the
 * latter for its own list, in which findings may carry a time.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { terminalLines, terminalText } from '@vantora/core/text/terminalText.ts';
import type { LintFinding } from '@vantora/core/lint/finding.ts';
import { lintProjectFolder } from '@vantora/studio-server/lint/lintProjectFolder.ts';
import { createMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { type Command, textOf } from './command.ts';

export const lintCommand: Command = {
  usage: 'lint <folder>',
  help: 'Reads a film and its scenes for mistakes, and says how to mend them.',
  example: 'vantora lint my-film',
  options: {
    composition: { type: 'string', value: 'PAGE', help: 'Another page of the project' },
    json: { type: 'boolean', help: 'The findings as JSON' },
  },
  async run({ names: [folder = '.'], options }) {
    const result = await lintFilm(resolve(folder), textOf(options.composition) ?? FILM_PAGE);
    const words = findingLines(result.findings).join('\n') || 'No mistakes found.';
    process.stdout.write(`${options.json ? JSON.stringify(result, null, 2) : words}\n`);
    return result.ok ? 0 : 1;
  },
};

export async function lintFilm(project: string, page: string) {
  // Any failure of stat ends in the same refusal, as does a folder that bears the page's name.
  const film = await stat(join(project, page)).catch(() => undefined);
  if (!film?.isFile()) throw new Refusal(`There is no film in ${project}: it has no ${page}.`);
  return lintProjectFolder(project, createMediaFacts(), page);
}

export function findingLines(findings: readonly (LintFinding & { time?: number })[]): string[] {
  return findings.map(({ severity, file, line, column, time, message, fixHint }) => {
    // A finding from a playing film is placed by its time, "at 2.5 s", others by what is known of
    // their position: "index.html:12:3", or "index.html" alone.
    const place =
      time === undefined ? [file, line, column].filter((part) => part !== undefined).join(':') : `at ${time} s`;
    // The message and the hint each go on a line of their own, indented by two spaces. A missing
    // hint is filtered out, so it leaves no empty line.
    const lines = [terminalText(`${severity}  ${place}`.trim()), message, fixHint ?? ''];
    return terminalLines(lines.filter(Boolean).join('\n  '));
  });
}
