import type { LintFinding } from '@vantora/core/lint/finding.ts';
import { lintProjectFolder } from '@vantora/studio-server/lint/lintProjectFolder.ts';
import { createMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Command } from './command.ts';

export const lintCommand: Command = {
  usage: 'lint <folder>',
  help: 'Reads a film and its scenes for mistakes, and says how to mend them.',
  example: 'vantora lint my-film',
  options: {
    composition: { type: 'string', value: 'PAGE', help: 'Another page of the project' },
    json: { type: 'boolean', help: 'The findings as JSON' },
  },
  async run({ names: [folder = '.'], options }) {
    const { composition: page = 'index.html', json } = options;
    const project = resolve(folder);
    const film = await stat(join(project, String(page))).catch(() => undefined);
    if (!film?.isFile()) throw new Refusal(`There is no film in ${project}: it has no ${page}.`);
    const result = await lintProjectFolder(project, createMediaFacts(), String(page));
    const report = json
      ? JSON.stringify(result, null, 2)
      : result.findings.map(lineOf).join('\n') || 'No mistakes found.';
    process.stdout.write(`${report}\n`);
    return result.ok ? 0 : 1;
  },
};

function lineOf({ severity, file, line, column, message, fixHint }: LintFinding): string {
  const place = [file, line, column].filter((part) => part !== undefined).join(':');
  return `${severity}${place === '' ? '' : `  ${place}`}\n  ${message}\n  ${fixHint}`;
}
