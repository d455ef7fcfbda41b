/*
 * Creates a film page and, where there is none, a meta.json beside it. Everything that can be
 * refused is checked before the first write, so a wrong option leaves the folder as it was. A
 * folder that has other files in it is accepted; one that already holds a film page is not.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { blankPage } from '@vantora/core/source/blankPage.ts';
import { CANVAS_DIMENSIONS, VALID_CANVAS_RESOLUTIONS } from '@vantora/core/facts/outputResolution.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { readdir } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import type { Command } from './command.ts';

export const initCommand: Command = {
  usage: 'init <folder>',
  help: 'Makes a folder with an empty film.',
  example: 'vantora init my-film --resolution portrait',
  options: {
    resolution: { type: 'string', value: 'NAME', help: VALID_CANVAS_RESOLUTIONS.join(', ') },
    duration: { type: 'string', value: 'SECONDS', help: 'How long the film is at first' },
  },
  async run({ names: [folder], options }) {
    if (!folder) throw new Refusal('Name the new folder: vantora init my-film');
    const place = resolve(folder);
    // Taken from the full path, so that "." works too: inside /films/boat the film is named boat.
    const name = basename(place);
    // A folder that does not exist yet counts as an empty one.
    const there = (await unlessMissing(readdir(place))) ?? [];
    if (there.includes(FILM_PAGE)) throw new Refusal(`${folder} holds a film already.`);
    const wanted = options.resolution ?? 'landscape';
    // The search gives back the entry of the list itself, whose type can then pick the size from
    // CANVAS_DIMENSIONS.
    const resolution = VALID_CANVAS_RESOLUTIONS.find((one) => one === wanted);
    if (!resolution)
      throw new Refusal(`--resolution is one of ${VALID_CANVAS_RESOLUTIONS.join(', ')}, not "${wanted}".`);
    const duration = Number(options.duration ?? 5);
    // Written as a negation to catch NaN as well: "ten" becomes NaN, which is not greater than 0,
    // and is refused like 0 or -3.
    if (!(duration > 0)) throw new Refusal(`--duration is a number of seconds, not "${options.duration}".`);
    await writeWhole(join(place, FILM_PAGE), blankPage({ name, duration, ...CANVAS_DIMENSIONS[resolution] }));
    if (!there.includes('meta.json'))
      await writeJson(join(place, 'meta.json'), { id: name, name, createdAt: new Date().toISOString() });
    process.stdout.write(`${folder} is ready: ${join(folder, FILM_PAGE)} is the film.\n`);
  },
};
