import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { hasWords, joinAbilities, splitAbilities } from '../references/wordsAndTools.ts';
import { updateCopies } from './fileCopies.ts';
import { storedByPath } from './storedByPath.ts';

export interface Draft {
  /** With the tokens of what it names, and of its tools. */
  words: string;
  /** What the person has picked, drawn or cut for the next message. */
  rows: EditRow[];
  /** The row whose words or note the person is changing, and what they have typed so far. */
  open?: { id: string; text: string } | undefined;
  /** The earlier request that this one takes the place of, and what was written before the edit began. */
  editing?: { jobId: string; aside: Pick<Draft, 'words' | 'rows'> } | undefined;
  /** The app has put the words there: what it says about them, and who wants to hear that they were sent. */
  asked?: { hint: string | undefined; onSent?: (() => void) | undefined } | undefined;
}

const empty: Draft = { words: '', rows: [], open: undefined, editing: undefined, asked: undefined };

const drafts = storedByPath<Draft>('vna-chat-draft', {
  read: ({ editing, open, rows, words }) => ({
    ...empty,
    words: updateCopies(typeof words === 'string' ? words : ''),
    rows: Array.isArray(rows) ? rows : [],
    open,
    editing,
  }),
  write: (draft) => (draft.words === '' && draft.rows.length === 0 && !draft.editing ? undefined : draft),
});

/** What the person has begun to write to a project's agent. It outlives a reload and a closed window. */
export const draftOf = drafts.storeOf;
export const moveDraft = drafts.move;
export const forgetDraft = drafts.forget;

/** Empties the draft. `putBack` returns all of it when it could not be sent. */
export function takeDraft(project: Folder): Draft {
  const store = draftOf(project);
  const taken = store.getState();
  store.setState({ ...empty, ...taken.editing?.aside });
  return taken;
}

/** What was typed, picked or attached since stays, behind it. */
export function putBack(project: Folder, { editing, rows, words }: Draft): void {
  draftOf(project).setState((now) => {
    const [back, since] = [splitAbilities(updateCopies(words)), splitAbilities(now.words)];
    // An edit goes on, and what stood in the box meanwhile waits for its end again.
    if (editing && !now.editing) {
      const aside = { words: now.words, rows: now.rows };
      return { words: joinAbilities(back.words, back.tokens), rows, editing: { ...editing, aside } };
    }
    return {
      words: joinAbilities([back.words, since.words].filter((text) => text.trim()).join('\n'), [
        ...new Set([...back.tokens, ...since.tokens]),
      ]),
      rows: [...rows, ...now.rows.filter(({ id }) => !rows.some((row) => row.id === id))],
    };
  });
}

export const isEmptyDraft = ({ words, rows }: Draft): boolean =>
  !hasWords(words) && rows.every(({ suggested }) => suggested);
