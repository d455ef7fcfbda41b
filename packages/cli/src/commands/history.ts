/*
 * Prints the recorded steps of a film, or one of them in detail. The words beside the options are
 * first sorted into a verb, an id and a folder; then the folder is checked, its history read from
 * the data folder, and the text made by tellStep or tellSteps.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readFileHistory } from '@vantora/studio-server/history/readHistory.ts';
import { tellStep, tellSteps } from '@vantora/studio-server/history/tellHistory.ts';
import { dataFolder } from '@vantora/system/paths/appFolders.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Command } from './command.ts';

export const historyCommand: Command = {
  usage: 'history <folder>',
  help: 'Lists what was changed in a film, the newest first.\n"vantora history show ID <folder>" tells of one step. Going back is done in Vantora.',
  example: 'vantora history my-film --json',
  options: {
    diff: { type: 'boolean', help: 'With "show": the lines that were changed' },
    json: { type: 'boolean', help: 'The steps as JSON' },
  },
  async run({ names, options }) {
    // The verb may be left out: "my-film" is read as "list my-film". A folder that is itself
    // called show is reached with "list show".
    const [verb, ...rest] = names[0] === 'list' || names[0] === 'show' ? names : ['list', ...names];
    // The id must be taken off before the rest is counted, or "show ID my-film" would look like
    // two folders.
    const id = verb === 'show' ? rest.shift() : undefined;
    if (rest.length > 1) throw new Refusal('Name one folder: vantora history my-film');
    const project = resolve(rest[0] ?? '.');
    if (!(await unlessMissing(stat(project)))?.isDirectory()) throw new Refusal(`There is no folder ${project}.`);
    // The app may be at work on it: this only reads.
    const history = await readFileHistory(join(dataFolder(), 'histories'), project);
    const how = { json: options.json === true, diff: options.diff === true };
    process.stdout.write(`${verb === 'show' ? await tellStep(history, id, how) : tellSteps(history, how)}\n`);
  },
};
