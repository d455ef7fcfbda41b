import { clipRecipeOf } from '@vantora/making/clipRecipe.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { parse } from 'node:path';

/** Beside a shot it is written down how it was asked for, so that a later one can match it. The first note of a name stays. */
export async function writeShotNote(project: Folder, made: ProjectPath, note: { shot: object; sent: object }) {
  const recipe = await clipRecipeOf(project, made);
  const seed = recipe?.kind === 'clip' && recipe.seed !== undefined && { seed: recipe.seed };
  const text = JSON.stringify({ ...note, sent: { ...note.sent, ...seed }, made }, null, 2);
  await writeInside(project, `.vantora/shots/${parse(made).name}.json`, text, { exclusive: true });
}
