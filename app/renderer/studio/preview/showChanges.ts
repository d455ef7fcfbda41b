import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { PreviewLink } from '../../player/previewLink.ts';
import { FILM_PAGE } from '../clipKey.ts';
import type { TextChange } from '../saves/projectFiles.ts';
import { diffTexts } from './diffTexts.ts';

/** Shows changed texts in the running film. False where it could not, or not all of it: then the film must be loaded anew. */
export async function showChanges(
  link: PreviewLink | undefined,
  changes: readonly Pick<TextChange, 'path' | 'before' | 'after'>[],
  time: Seconds,
): Promise<boolean> {
  if (!link) return false;
  const differences = changes.map(({ path, before, after }) => ({ path, difference: diffTexts(before, after) }));
  if (differences.some(({ difference }) => difference === null)) return false;
  // A scene's script runs wrapped, once for each place where the scene stands.
  if (differences.some(({ path, difference }) => path !== FILM_PAGE && difference!.script !== undefined)) return false;

  const shown = await Promise.all(
    differences.flatMap(({ path, difference }) =>
      difference!.elements.map(async ({ vnaId, ...change }) => {
        const found = await link.request('query', `[data-vna-id="${CSS.escape(vnaId)}"]`);
        const handles = found?.matches.filter(({ source }) => source === path).map(({ handle }) => handle) ?? [];
        const edits = await Promise.all(handles.map((handle) => link.request('edit-element', { handle, ...change })));
        return edits.length > 0 && edits.every((edit) => edit?.applied);
      }),
    ),
  );
  if (!shown.every(Boolean)) return false;

  const script = differences.map(({ difference }) => difference!.script).find((text) => text !== undefined);
  if (script === undefined) return true;
  const answer = await link.request('soft-reload', { script, time, sets: {}, authored: {}, timing: {}, restore: [] });
  return answer?.status === 'applied';
}
