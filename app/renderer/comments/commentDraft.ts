import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Box, Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { PathKeyed } from '../frame/project/renames.ts';

/** The thing that was pressed, as it is found again in its file. */
export interface PointedElement {
  label: string;
  selector: string;
  id?: string;
  vnaId?: string;
  sourceFile?: ProjectPath;
  /** Pixels of the film. */
  box?: Box;
  /** When its clip begins. */
  start?: Seconds;
  text?: string;
}

/** What the person points at and has begun to say about it. */
export interface CommentDraft {
  id: string;
  time: Seconds;
  /** Of a stretch. */
  end?: Seconds;
  /** The scene that is shown alone; times are on its clock. */
  scene?: { path: ProjectPath; start: Seconds };
  /** Pixels of the film. */
  point?: Points[number];
  strokes: Points[];
  element?: PointedElement;
  /** Pictures of the project that show what is meant. */
  images?: ProjectPath[];
  words: string;
}

interface DraftState {
  draft: CommentDraft | null;
  /** In the list of the next request, and not yet photographed and numbered. */
  unfinished: CommentDraft[];
}

const empty: DraftState = { draft: null, unfinished: [] };

const place = (project: Folder) => `vna-comment-draft:${project}`;
const stores = new Map<Folder, StoreApi<DraftState>>();

/** One for each project. It outlives a reload and a look at another project. */
export function commentDraftOf(project: Folder): StoreApi<DraftState> {
  const known = stores.get(project);
  if (known) return known;
  const store = createStore<DraftState>(() => read(project));
  store.subscribe((state) => {
    // A project that has moved takes its store along.
    const [at = project] = [...stores].find(([, one]) => one === store) ?? [];
    save(at, state);
  });
  stores.set(project, store);
  return store;
}

export const isEmptyComment = ({ images = [], strokes, words }: CommentDraft): boolean =>
  !words.trim() && strokes.length === 0 && images.length === 0;

export const commentDraftByPath: PathKeyed = {
  move(from, { path: to }) {
    const store = commentDraftOf(from);
    stores.delete(from);
    stores.set(to, store);
    save(from, empty);
    save(to, store.getState());
  },
  free(path) {
    stores.delete(path);
    save(path, empty);
  },
};

function save(project: Folder, { draft, unfinished }: DraftState) {
  const begun = draft && !isEmptyComment(draft) ? draft : null;
  try {
    if (!begun && unfinished.length === 0) localStorage.removeItem(place(project));
    else localStorage.setItem(place(project), JSON.stringify({ draft: begun, unfinished }));
  } catch (failure) {
    console.warn('[comment draft]', failure);
  }
}

function read(project: Folder): DraftState {
  try {
    const saved = JSON.parse(localStorage.getItem(place(project)) ?? 'null') as Partial<DraftState> | null;
    const { draft = null, unfinished = [] } = saved ?? {};
    return { draft: isWhole(draft) ? draft : null, unfinished: unfinished.filter(isWhole) };
  } catch {
    return empty;
  }
}

const isWhole = (draft: CommentDraft | null): draft is CommentDraft =>
  typeof draft?.time === 'number' && typeof draft.words === 'string' && Array.isArray(draft.strokes);
