import type { Film } from '../studio/film.ts';
import { failureSentence } from '../frame/reports.ts';

/** Whatever was copied last: files and pictures of other programs, else clips. */
export async function pasteIntoFilm({ path, edits }: Pick<Film, 'path' | 'edits'>): Promise<void> {
  // A browser tab has no way to the clipboard's files.
  const token = 'preparePaste' in desktop.clipboard ? await desktop.clipboard.preparePaste().catch(() => null) : null;
  if (token === null) return void edits.onPasteClip();
  const reason = edits.timelineBlockReason();
  if (reason !== null) return edits.onNotice(reason);
  try {
    const undo = { key: `paste:one-undo:${crypto.randomUUID()}`, label: 'Paste media' };
    const { files, notes } = await desktop.clipboard.importPaste(path, token, { undo });
    if (notes.length) edits.onNotice(notes.join(' '));
    else if (!files.length) edits.onNotice('Nothing to add from that paste.');
    if (files.length)
      await edits.placeFiles(
        files.map(({ relPath }) => relPath),
        undo.key,
      );
  } catch (failure) {
    edits.onNotice(failureSentence(failure, 'Could not add the pasted files.'), 'error');
  }
}
