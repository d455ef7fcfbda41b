/*
 * Finds the browser that records films and tells where it is. "path" stops there, while "ensure",
 * the default, also starts that browser and closes it again, so one that cannot start shows itself
 * here.
 */
import { startBrowser } from '@vantora/browser/startBrowser.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { findRecordingBrowser } from '../render/recordingBrowser.ts';
import type { Command } from './command.ts';

export const browserCommand: Command = {
  usage: 'browser ensure',
  help: 'Makes sure that there is a browser to record films with.',
  example: 'vantora browser ensure',
  options: { json: { type: 'boolean', help: 'The answer as JSON' } },
  async run({ names: [word = 'ensure'], options, signal }) {
    if (word !== 'ensure' && word !== 'path') throw new Refusal('The browser command knows "ensure" and "path".');
    const found = await findRecordingBrowser();
    // `void` drops the boolean of the write: the command has to return nothing or an exit code.
    if (word === 'path') return void process.stdout.write(`${found.program}\n`);
    const browser = await startBrowser({ browser: found, signal });
    await browser.close();
    const { program, product } = browser;
    process.stdout.write(
      options.json ? `${JSON.stringify({ program, product })}\n` : `${product} is ready: ${program}\n`,
    );
  },
};
