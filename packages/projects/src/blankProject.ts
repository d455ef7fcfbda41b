import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { blankPage, type BlankFilm } from '@vantora/core/source/blankPage.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { join } from 'node:path';

/** Makes `folder` a project with an empty film that plays. The app and the command-line tool both begin here. */
export async function writeBlankProject(folder: string, film: BlankFilm): Promise<void> {
  await writeWhole(join(folder, FILM_PAGE), blankPage(film));
  await writeJson(join(folder, 'meta.json'), {
    id: film.name,
    name: film.name,
    createdAt: new Date().toISOString(),
  });
}
