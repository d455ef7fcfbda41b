/*
 * Imports the image files among those given, up to the limit for one comment, and adds their
 * project paths to the draft.
 */
import { failureSentence } from '../frame/reports.ts';
import type { Film } from '../studio/film.ts';
import { importFiles } from '../studio/saves/importFiles.ts';
import { commentDraftOf } from './commentDraft.ts';
import { changeDraft } from './pointAt.ts';

const MOST = 3;

/** Copies pictures into the project and pins them to the comment that is being written. Answers what went wrong. */
export async function addPictures(
  film: Pick<Film, 'id' | 'path'>,
  draftId: string,
  files: readonly File[],
): Promise<string> {
  // Read anew at each call, since the draft's pictures may change while the import is awaited.
  const imagesNow = () => commentDraftOf(film.path).getState().draft?.images ?? [];
  const pictures = files.filter(({ type }) => type.startsWith('image/'));
  // With two pictures pinned and three chosen, one is kept. The floor of zero matters because a
  // negative end would make `slice` count from the back.
  const kept = pictures.slice(0, Math.max(0, MOST - imagesNow().length));
  try {
    const { files: paths, note } = kept.length > 0 ? await importFiles(film.id, kept) : { files: [], note: '' };
    changeDraft(film, draftId, { images: [...imagesNow(), ...paths] });
    if (note) return note;
  } catch (failure) {
    return failureSentence(failure);
  }
  if (pictures.length < files.length) return 'Only pictures can go in a comment.';
  return kept.length < pictures.length ? `A comment can carry up to ${MOST} pictures.` : '';
}
