import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pillKeyOf, readPillToken } from '../references/promptReference.ts';
import { hasWords, joinAbilities, splitAbilities } from '../references/wordsAndTools.ts';
import { updateCopies } from './fileCopies.ts';
import { storedByPath } from './storedByPath.ts';

export interface Draft {
  /** As typed; files, moments and tools in it are tokens. */
  words: string;
  /** What the person has picked, drawn or cut for the next message. */
  rows: EditRow[];
  /** The row whose words or note the person is changing, and what they have typed so far. */
  open?: { id: string; text: string } | undefined;
  /** The earlier request that this one takes the place of, and what was written before the edit began. */
  editing?: { jobId: string; aside: Pick<Draft, 'words' | 'rows'> } | undefined;
  /**
   * The app has put words there: what it says about them, and who wants to hear that they were sent. `hasOwn`: the
   * person has written there too, so nothing may take their place.
   */
  asked?: { hint?: string | undefined; onSent?: (() => void) | undefined; hasOwn?: true } | undefined;
}

interface DraftState extends Draft {
  /** Out of the box and not yet with an agent: a page that is closed meanwhile finds them in the box again. */
  leaving: Draft[];
}

const empty: Draft = { words: '', rows: [], open: undefined, editing: undefined, asked: undefined };

const readDraft = ({ editing, open, rows, words }: Partial<Draft>): Draft => ({
  ...empty,
  words: updateCopies(typeof words === 'string' ? words : ''),
  rows: Array.isArray(rows) ? rows : [],
  open,
  editing,
});

const drafts = storedByPath<DraftState>('vna-chat-draft', {
  read: ({ leaving = [], ...saved }) => ({
    ...leaving.map(readDraft).reduceRight((now, back) => merged(back, now), readDraft(saved)),
    leaving: [],
  }),
  write: (draft) => (draft.words || draft.editing || draft.rows.length + draft.leaving.length > 0 ? draft : undefined),
});

/** What the person has begun to write to a project's agent. It outlives a reload and a closed window. */
export const draftOf = drafts.storeOf;
export const moveDraft = drafts.move;
export const forgetDraft = drafts.forget;

/** Empties the box for a send, which ends it with `sent` or `giveBack`, wherever the project is by then. */
export function takeDraft(project: Folder) {
  const store = draftOf(project);
  const { leaving, ...draft } = store.getState();
  const taken = { ...draft, rows: draft.rows.filter(({ suggested }) => !suggested) };
  const { rows = [], words = '' } = draft.editing?.aside ?? {};
  // What an agent has suggested waits for the person's word.
  const staying = [...draft.rows.filter(({ suggested }) => suggested), ...rows];
  store.setState({ ...empty, words, rows: staying, leaving: [...leaving, taken] });
  const others = () => ({ leaving: store.getState().leaving.filter((one) => one !== taken) });
  return {
    ...taken,
    sent: () => store.setState(others()),
    /** `rowsNow`: its rows, with what was found out about them meanwhile. */
    giveBack: (rowsNow: EditRow[]) =>
      store.setState((now) => ({ ...merged({ ...taken, rows: rowsNow }, now), ...others() })),
  };
}

export function putBack(project: Folder, back: Draft): void {
  draftOf(project).setState((now) => merged(back, now));
}

/** What was typed, picked or attached since stays, behind what comes back. */
function merged(back: Draft, now: Draft): Draft {
  const { asked, editing, rows } = back;
  const [earlier, since] = [splitAbilities(updateCopies(back.words)), splitAbilities(now.words)];
  // An edit goes on, and what stood in the box meanwhile waits for its end again.
  if (editing && !now.editing) {
    const aside = { words: now.words, rows: now.rows };
    return { ...now, words: joinAbilities(earlier.words, earlier.tokens), rows, editing: { ...editing, aside } };
  }
  // Where both have a tool, the newer setting holds.
  const tools = new Map([...earlier.tokens, ...since.tokens].map((token) => [pillKeyOf(readPillToken(token)!), token]));
  return {
    ...now,
    words: joinAbilities([earlier.words, since.words].filter((text) => text.trim()).join('\n'), [...tools.values()]),
    rows: [...rows, ...now.rows.filter(({ id }) => !rows.some((row) => row.id === id))],
    asked: hasWords(now.words) ? undefined : asked,
  };
}

export const isEmptyDraft = ({ words, rows }: Draft): boolean =>
  !hasWords(words) && rows.every(({ suggested }) => suggested);
