/*
 * Words the one question that stands for a whole list of operations, with a line or more of detail
 * for each change and the ids of the kits concerned. A single changed kit gets wording of its own,
 * deletions alone another, and a mix is told in counts. It only builds text from what was
 * prepared, and the caller does the asking.
 */
import type { KitView } from '@vantora/brands/kitView.ts';
import { changeLines } from './changeLines.ts';
import { addsFile, type KitChange } from './kitOp.ts';

/** A kit and what shall become of it. One that is yet to be made has no id and no view. */
export interface ChangedKit {
  name: string;
  kitId?: string;
  view?: KitView;
  changes: KitChange[];
}

export interface DeletedKit {
  name: string;
  kitId: string;
  items: number;
}

const count = (number: number, noun: string) => `${number} ${noun}${number === 1 ? '' : 's'}`;
/**
 * Nothing is said of an empty kit, while 3 gives ", 3 items".
 */
const items = (number: number) => (number ? `, ${count(number, 'item')}` : '');

/** What the person is asked, once for the whole list; nothing where it asks for no yes. */
export function kitQuestion(changed: readonly ChangedKit[], deleted: readonly DeletedKit[]) {
  // A kit that is yet to be made has no id, and the empty array makes `flatMap` leave it out.
  const kitIds = [...changed.flatMap(({ kitId }) => kitId ?? []), ...deleted.map(({ kitId }) => kitId)];
  const linesOf = ({ changes, view }: ChangedKit) => changes.flatMap((change) => changeLines(change, view));
  const [first, ...others] = changed;
  // The question already names the kit here, so the details go without the "Name:" line that
  // several kits need.
  if (first && !others.length && !deleted.length) return { ...changeQuestion(first), details: linesOf(first), kitIds };
  if (!first && !deleted.length) return undefined;
  const gone = count(deleted.length, 'brand kit');
  if (!first) {
    // The cast holds because the return above has ruled out an empty `deleted` when nothing is
    // changed.
    const [{ items: held, name }] = deleted as [DeletedKit];
    const one = `Delete ${name}?${held ? ` It has ${count(held, 'item')}.` : ''}`;
    const details = deleted.map((kit) => kit.name + items(kit.items));
    return { header: 'Brand kits', question: deleted.length === 1 ? one : `Delete ${gone}?`, details, kitIds };
  }
  // Counts operations, not lines of detail, as one operation can take several lines.
  const changes = count(changed.flatMap((kit) => kit.changes).length, 'change');
  return {
    header: 'Brand kits',
    question: `Make ${changes} to ${count(changed.length, 'brand kit')}${deleted.length ? ` and delete ${gone}` : ''}?`,
    details: [
      ...changed.flatMap((kit) => [`${kit.name}:`, ...linesOf(kit)]),
      ...deleted.map((kit) => `Delete ${kit.name}${items(kit.items)}`),
    ],
    kitIds,
  };
}

function changeQuestion({ changes, name }: ChangedKit) {
  const many = changes.length;
  // `every` is also true of an empty list, so this relies on a changed kit having at least one
  // change, which `prepareOps` sees to.
  const question = changes.every(addsFile)
    ? `Add ${count(many, 'file')} to ${name}?`
    : changes.every(({ type }) => type === 'remove_item')
      ? `Remove ${count(many, 'item')} from ${name}?`
      : `Make ${count(many, 'change')} to ${name}?`;
  return { header: 'Brand kit', question };
}
