/*
 * Joins rows and typed words into one instruction, and derives from the same rows the target and
 * the details that go with it. Each row becomes a line through `lineOf`; two or more rows are
 * numbered, and the gestures repeat those numbers so that text and details agree. Rows that carry
 * a file add a line but do not count towards the target. `sentRow` separately trims a row to what
 * is stored.
 */
import type { EditRow, SentRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import type { Shown } from '@vantora/studio-contracts/stage/shown.ts';
import { wordEditInstruction } from './wordEditInstruction.ts';

export interface Instruction {
  instruction: string;
  target: RequestTarget | null;
  details: Pick<RequestDetails, 'mark' | 'moment' | 'still' | 'gestures'>;
}

/** What the agent reads: a line for each thing that was picked or drawn, then the person's words. */
export function buildInstruction(words: string, rows: readonly EditRow[]): Instruction {
  const numbered = rows.length > 1;
  // One row without a number puts all of them on their places in the list: numbers 7 and none
  // become 1 and 2, and the 7 lives on only in “(comment #7)”.
  const ownNumbers = rows.every(({ number }) => number !== undefined);
  const lines = rows.map((row, index) => {
    // Alone, it is what the words are about.
    if (!numbered) return row.wordless && !row.note && words.trim() ? '' : lineOf(row);
    // An agent declines a comment by the number that it has on the film.
    const comment = !ownNumbers && row.comment?.number ? ` (comment #${row.comment.number})` : '';
    return `${ownNumbers ? row.number : index + 1}. ${lineOf(row)}${comment}`;
  });
  const shown = rows.filter(({ file }) => !file);
  const [only] = shown;
  const isOne = shown.length === 1;
  // A single shown row decides alone, even if it has no moment. Otherwise the first row that has
  // one gives it, and 0 counts.
  const moment = isOne ? only!.moment : rows.find((row) => row.moment !== undefined)?.moment;
  return {
    instruction: [lines.filter(Boolean).join('\n'), words.trim()].filter(Boolean).join('\n\n'),
    target: isOne ? only!.target : joinTargets(shown),
    details: {
      ...(isOne && shownOf(only!)),
      ...(moment !== undefined && { moment }),
      ...(numbered && {
        gestures: rows.map((row, index) => ({
          ...shownOf(row),
          label: row.label,
          target: row.target,
          number: ownNumbers ? row.number! : index + 1,
        })),
      }),
    },
  };
}

/**
 * The first wording that is not empty wins: the edit of spoken words, the row's instruction, then
 * its file. A note follows that in brackets. Without any wording the label stands in, as in “a: in
 * red”.
 */
function lineOf({ file, instruction, label, mark, note, target, words: edit }: EditRow) {
  const spoken = edit && target?.kind === 'words' && wordEditInstruction(edit, target);
  const words = spoken || instruction || (file && `Use the file ${file.path}`);
  if (words) return note ? `${words} (${note})` : words;
  return note ? `${label}: ${note}` : mark?.strokes ? `See what I drew (${label})` : label;
}

function shownOf({ mark, moment, still }: Shown): Shown {
  return { ...(mark && { mark }), ...(moment !== undefined && { moment }), ...(still && { still }) };
}

/**
 * Only element targets contribute, and those that hold several are flattened into the same list.
 * Without any the answer is null, not an empty list.
 */
function joinTargets(rows: readonly EditRow[]): RequestTarget | null {
  const items = rows.flatMap(({ target }) => {
    if (target?.kind === 'element') return [{ selector: target.selector, label: target.label }];
    return target?.kind === 'elements' ? target.items : [];
  });
  return items.length > 0 ? { kind: 'elements', items } : null;
}

/** The row as the chat keeps it with the request. */
export function sentRow({ id: _id, flight: _flight, suggested: _suggested, ...sent }: EditRow): SentRow {
  return sent;
}
