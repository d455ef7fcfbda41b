import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { updateCopies } from './fileCopies.ts';

export interface Draft {
  /** With the tokens of what it names. */
  words: string;
  /** What the person has picked, drawn or cut for the next message. */
  rows: EditRow[];
  /** The earlier request that this one takes the place of, and what was written before the edit began. */
  editing?: { jobId: string; aside: Pick<Draft, 'words' | 'rows'> } | undefined;
}

const empty: Draft = { words: '', rows: [], editing: undefined };
const place = (project: Folder) => `vna-chat-draft:${project}`;
const drafts = new Map<Folder, StoreApi<Draft>>();

/** What the person has begun to write to a project's agent. It outlives a reload and a closed window. */
export function draftOf(project: Folder): StoreApi<Draft> {
  const known = drafts.get(project);
  if (known) return known;
  const store = createStore<Draft>(() => readDraft(project));
  store.subscribe((draft) => {
    // A project that has moved takes its draft along, and this store with it.
    const [at = project] = [...drafts].find(([, one]) => one === store) ?? [];
    saveDraft(at, draft);
  });
  drafts.set(project, store);
  return store;
}

export function moveDraft(from: Folder, to: Folder): void {
  const draft = draftOf(from);
  drafts.delete(from);
  localStorage.removeItem(place(from));
  drafts.set(to, draft);
  saveDraft(to, draft.getState());
}

export function forgetDraft(project: Folder): void {
  drafts.delete(project);
  localStorage.removeItem(place(project));
}

/** Empties the draft. `putBack` returns all of it when it could not be sent. */
export function takeDraft(project: Folder): Draft {
  const store = draftOf(project);
  const taken = store.getState();
  store.setState(taken.editing ? { ...taken.editing.aside, editing: undefined } : empty);
  return taken;
}

/** What was typed, picked or attached since stays, behind it. */
export function putBack(project: Folder, { words, rows }: Draft): void {
  draftOf(project).setState((now) => ({
    words: [updateCopies(words), now.words].filter((text) => text.trim()).join('\n'),
    rows: [...rows, ...now.rows.filter(({ id }) => !rows.some((row) => row.id === id))],
  }));
}

export const isEmptyDraft = ({ words, rows }: Draft): boolean => !words.trim() && rows.length === 0;

function saveDraft(project: Folder, draft: Draft) {
  try {
    if (isEmptyDraft(draft)) localStorage.removeItem(place(project));
    else localStorage.setItem(place(project), JSON.stringify(draft));
  } catch (failure) {
    console.warn('[draft]', failure);
  }
}

function readDraft(project: Folder): Draft {
  try {
    const saved = JSON.parse(localStorage.getItem(place(project)) ?? 'null') as Partial<Draft> | null;
    const words = typeof saved?.words === 'string' ? saved.words : '';
    const { editing, rows } = saved ?? {};
    return { words: updateCopies(words), rows: Array.isArray(rows) ? rows : [], editing };
  } catch {
    return empty;
  }
}
