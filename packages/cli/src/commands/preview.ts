/*
 * Plays a film from a folder, prints its address, and keeps it open until the signal fires.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { resolve } from 'node:path';
import { playFilm } from '../film/playFilm.ts';
import { type Command, textOf, warn } from './command.ts';

export const previewCommand: Command = {
  usage: 'preview <folder>',
  help: 'Plays a film in your browser, and shows each change at once. Ctrl+C ends it.',
  example: 'vantora preview my-film',
  options: {
    composition: { type: 'string', value: 'PAGE', help: 'Another page of the project' },
  },
  async run({ names: [folder = '.'], options, signal }) {
    const path = textOf(options.composition) ?? FILM_PAGE;
    const film = await playFilm(resolve(folder), { path, warn });
    process.stdout.write(`${film.address}\n`);
    // A signal that has fired already sends no second event, so waiting for it would never end.
    // Closing comes after the wait, as the film must stay up until then.
    if (!signal.aborted) await new Promise((settle) => signal.addEventListener('abort', settle, { once: true }));
    await film.close();
  },
};
