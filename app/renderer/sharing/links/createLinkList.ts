/*
 * Keeps the state behind the share pages of one workspace in a store and gives the calls that
 * change it. follow begins a visit with a new abort controller and returns the way to end it; a
 * reading keeps the signal it started with, so an answer for an ended visit is dropped. Loading
 * and removing go through `one`, which turns a failure into a sentence in the store. Link states
 * come after the items, in a question of their own.
 */
import { NOT_REMOVED, type LinkState, type ManagedProject } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createStore } from 'zustand/vanilla';
import { copyText } from '../../frame/copyText.ts';
import { failureSentence } from '../../frame/reports.ts';

interface LinkList {
  /** Null until the first answer. */
  items: ManagedProject[] | null;
  /** Leads to the next ones. */
  next: string | undefined;
  isBusy: boolean;
  failure: string | null;
  /** Its removal is asked about. */
  confirm: ManagedProject | null;
  states: Record<string, LinkState>;
  /** Folders of this computer, by review project. */
  local: Record<string, Folder>;
}

/** The share pages of one workspace. One reading or removal at a time. */
export function createLinkList(workspaceId: string) {
  const store = createStore<LinkList>(() => ({
    items: null,
    next: undefined,
    isBusy: false,
    failure: null,
    confirm: null,
    states: {},
    local: {},
  }));
  const { getState: now, setState: set } = store;
  let shown = new AbortController();
  /** Of each project the newest question about its link counts. */
  const asked = new Map<string, number>();

  // A call while another runs is dropped, not queued. Work must not call `one` itself, as the
  // inner call would do nothing; that is why remove calls read directly.
  async function one(work: () => Promise<void>) {
    if (now().isBusy) return;
    const { signal } = shown;
    set({ isBusy: true, failure: null });
    try {
      await work();
    } catch (failure) {
      const sentence = failureSentence(failure);
      // NOT_REMOVED is passed over in silence and leaves no note.
      if (!signal.aborted && sentence !== NOT_REMOVED) set({ failure: sentence });
    } finally {
      if (!signal.aborted) set({ isBusy: false });
    }
  }

  async function read(cursor?: string) {
    const { signal } = shown;
    const { items, paging } = await desktop.review.listProjects(workspaceId, cursor);
    if (signal.aborted) return;
    // With a cursor the items join those before; without one they replace them, so the reading
    // after a removal goes back to the first page.
    set(({ items: before }) => ({ items: [...((cursor && before) || []), ...items], next: paging.next }));
    void readStates(items.map(({ project_id }) => project_id));
  }

  async function readStates(ids: string[]) {
    if (ids.length === 0) return;
    // Asked twice about one project, the counts are 1 and then 2; when the first answer comes
    // last, its 1 no longer matches and that state is left out.
    const readings = new Map(ids.map((id) => [id, (asked.get(id) ?? 0) + 1]));
    for (const [id, reading] of readings) asked.set(id, reading);
    const { signal } = shown;
    const found = await desktop.review.linkStates(ids).catch(() => ({}));
    if (signal.aborted) return;
    const newest = Object.entries(found).filter(([id]) => readings.get(id) === asked.get(id));
    set(({ states }) => ({ states: { ...states, ...Object.fromEntries(newest) } }));
  }

  const remove = (item: ManagedProject) =>
    one(async () => {
      await desktop.review.removeProject(item.project_id, now().local[item.project_id]);
      // Gone, also where the list cannot be read again.
      set(({ items }) => ({ confirm: null, items: items?.filter((one) => one !== item) ?? null }));
      await read();
    });

  return {
    store,
    load: (cursor?: string) => one(() => read(cursor)),
    /** Where the app asks the person itself, the page does not ask as well. */
    ask: (item: ManagedProject) =>
      desktop.review.asksBeforeRemoving ? void remove(item) : set({ confirm: item, failure: null }),
    keep: () => set({ confirm: null }),
    remove,
    async copy(project: Folder): Promise<boolean> {
      set({ failure: null });
      try {
        // Asked anew at each copy, as the state in the list may be old by then.
        const url = (await desktop.review.status(project))?.url;
        if (!url) throw new Error("This link is off, so there's nothing to copy.");
        if (!(await copyText(url))) throw new Error("Couldn't copy the link.");
        return true;
      } catch (failure) {
        set({ failure: failureSentence(failure) });
        return false;
      }
    },
    async open(reviewProject: string): Promise<void> {
      set({ failure: null });
      await desktop.review.openProjectPage(reviewProject).catch((failure: unknown) => {
        set({ failure: failureSentence(failure) });
      });
    },
    follow() {
      shown = new AbortController();
      // Work of an aborted visit leaves isBusy as it was. Without this reset, a visit that begins
      // after such an abort would skip its first reading.
      set({ isBusy: false });
      void one(read);
      desktop.review.localProjects().then(
        (local) => set({ local }),
        () => undefined,
      );
      return () => shown.abort();
    },
  };
}

export type Links = ReturnType<typeof createLinkList>;
