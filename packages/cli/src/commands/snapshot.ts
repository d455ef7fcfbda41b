import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { basename, extname, resolve } from 'node:path';
import { takeStills } from '../render/takeStills.ts';
import type { Command } from './command.ts';

export const snapshotCommand: Command = {
  usage: 'snapshot <folder> --at 2.5',
  help: 'Takes stills of a film.',
  example: 'vantora snapshot my-film --at 0.5,2,4.5 -o stills.png',
  options: {
    at: { type: 'string', value: 'SECONDS', help: 'One moment, or several with commas between them' },
    output: { type: 'string', short: 'o', value: 'FILE', help: 'A PNG; several are numbered by their second' },
    composition: { type: 'string', value: 'PAGE', help: 'Another page of the project' },
  },
  async run({ names: [folder = '.'], options, signal }) {
    const moments = String(options.at ?? '0')
      .split(',')
      .map(Number);
    if (moments.some((seconds) => !(seconds >= 0)))
      throw new Refusal(`--at is a number of seconds, not "${options.at}".`);
    const output = resolve(String(options.output ?? `${basename(resolve(folder))}.png`));
    const composition = typeof options.composition === 'string' ? { composition: options.composition } : {};
    const warn = (sentence: string) => void process.stderr.write(`${sentence}\n`);
    const stills = await takeStills({ folder: resolve(folder), ...composition, signal, warn }, moments);
    for (const { seconds, picture } of stills) {
      const ending = extname(output) || '.png';
      const stem = output.slice(0, output.length - extname(output).length);
      const file = stills.length === 1 ? `${stem}${ending}` : `${stem}-${seconds}s${ending}`;
      await writeWhole(file, picture);
      process.stdout.write(`${file}\n`);
    }
  },
};
