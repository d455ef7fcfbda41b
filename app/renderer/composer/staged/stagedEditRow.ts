import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import type { EditRow, SentRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { plainWords } from '../references/promptReference.ts';
import { placeWords } from './placeWords.ts';

/** In the order in which they are counted. `ask` stands in an empty note. */
export const rowKinds = {
  comment: { word: 'Comment', icon: 'comment', ask: 'Your comment' },
  drawn: { word: 'Drawing', icon: 'draw', ask: 'What should happen here?' },
  picked: { word: 'Pick', icon: 'select', ask: 'What should change?' },
  words: { word: 'Words', icon: 'scissors', ask: 'Add a note' },
  review: { word: 'Review', icon: 'users', ask: 'Add a note' },
  file: { word: 'File', icon: 'file', ask: 'What is it for?' },
} satisfies Record<string, { word: string; icon: IconName; ask: string }>;

export type RowKind = keyof typeof rowKinds;

/** Its instruction is what the person has written on the picture; other rows have a note beside a fixed one. */
export const hasOwnWords = ({ comment, file, moment, review, words }: SentRow): boolean =>
  comment !== undefined || (moment !== undefined && !file && !review && !words);

export function kindOfRow(row: SentRow): RowKind {
  if (row.review) return 'review';
  if (row.words) return 'words';
  if (row.file) return 'file';
  if (row.stroke || (row.mark && row.mark.kind !== 'pin')) return 'drawn';
  return hasOwnWords(row) ? 'comment' : 'picked';
}

export function rowOfFile(path: ProjectPath): EditRow {
  const name = path.slice(path.lastIndexOf('/') + 1);
  return {
    id: crypto.randomUUID(),
    label: name,
    instruction: '',
    target: null,
    file: { path, name, kind: kindOf(path) },
  };
}

const actionWords = { cut: 'cut', restore: 'put back', fix: 'change to', add: 'add' };

/** What a row says: its name, then what is asked of it. */
export function stagedEditRow(row: SentRow) {
  const { comment, file, instruction, label, note, target, words } = row;
  const place = placeWords(row);
  const fixed = words
    ? [actionWords[words.action], words.layer, words.replacement && `“${words.replacement}”`].filter(Boolean).join(' ')
    : instruction !== label && instruction;
  const kind = kindOfRow(row);
  return {
    kind,
    name: words ? place : label,
    said: [fixed, note].filter(Boolean).join(', '),
    /** Empty where the name says it. */
    where: file ? sizeOf(file) : words ? '' : place.replace(label, '').trim(),
    sub: target?.kind === 'elements' && kind !== 'drawn' ? target.items.map((item) => item.label).join(', ') : '',
    edited: comment?.edited === true,
  };
}

/** For those who cannot see the list: two rows about one thing differ in number or words. */
export function rowName(row: SentRow): string {
  const { name, said } = stagedEditRow(row);
  return [row.comment?.number && `#${row.comment.number}`, name, plainWords(said)].filter(Boolean).join(' ');
}

function sizeOf({ durationSeconds, entries }: NonNullable<SentRow['file']>): string {
  if (entries === undefined) return clockDuration(durationSeconds) ?? '';
  return `${entries} ${entries === 1 ? 'file' : 'files'}`;
}
