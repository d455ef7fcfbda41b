import { resolve } from 'node:path';
import { checkProject } from '../film/checkProject.ts';
import type { Command } from './command.ts';

export const checkCommand: Command = {
  usage: 'check <folder>',
  help: 'Tells what keeps a film from playing.',
  example: 'vantora check my-film',
  options: {
    composition: { type: 'string', value: 'PAGE', help: 'Another page of the project' },
    json: { type: 'boolean', help: 'The findings as JSON' },
  },
  async run({ names: [folder = '.'], options }) {
    const page = typeof options.composition === 'string' ? options.composition : undefined;
    const findings = await checkProject(resolve(folder), page);
    if (options.json) {
      process.stdout.write(`${JSON.stringify({ errorCount: findings.length, findings }, null, 2)}\n`);
    } else if (findings.length === 0) process.stdout.write('The film is ready to play.\n');
    for (const { file, line, message } of options.json ? [] : findings)
      process.stdout.write(`${file}${line === undefined ? '' : `:${line}`}  ${message}\n`);
    return findings.length > 0 ? 1 : 0;
  },
};
