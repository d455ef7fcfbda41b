/*
 * Moves the draft from one open row to another and saves what was typed into the one it leaves.
 * The new row opens first and without waiting; saving follows only if the trimmed text differs.
 */
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { editCommentRow, updateRows } from '../comments/stageComment.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { draftOf } from '../draft/draftStore.ts';
import { hasWords } from '../references/wordsAndTools.ts';
import { hasOwnWords } from './stagedEditRow.ts';

/**
 * Used both to fill the editor and to tell whether anything changed, so the two must agree.
 */
const textOf = (row: EditRow) => (hasOwnWords(row) ? row.instruction : (row.note ?? ''));

/** Opens a row for writing, or none. What was typed into the one before is saved. */
export function openRow(project: Folder, id: string | null): void {
  const store = draftOf(project);
  const { open, rows } = store.getState();
  const before = rows.find((row) => row.id === open?.id);
  if (open?.id === id) return;
  const next = rows.find((row) => row.id === id);
  // A null or unknown id finds no row, which closes the editor.
  store.setState({ open: next && { id: next.id, text: textOf(next) } });
  const text = open?.text.trim() ?? '';
  if (!before || text === textOf(before)) return;
  if (!hasOwnWords(before)) {
    store.setState({ rows: rows.map((row) => (row === before ? { ...row, note: text || undefined } : row)) });
    void updateRows(project, text);
  } else if (hasWords(text)) {
    // A comment emptied of words is not saved and keeps its old instruction.
    editCommentRow(project, before, text).catch((failure: unknown) =>
      noticeChannel('agent').showNotice(failureSentence(failure), 'error'),
    );
  }
}
