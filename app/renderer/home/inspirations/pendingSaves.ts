import type { SaveAnswer } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { create } from 'zustand';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence, track } from '../../frame/reports.ts';
import { tellFailure, tellWithUndo } from '../../inspirations/saving.ts';

export interface PendingSave {
  /** A link, or what tells one file from another. */
  key: string;
  name: string;
  /** The folder that it goes into. */
  folder: string | null;
  /** Why a link could not be saved. */
  refused?: string;
}

/** What starts a save: the upload tile, a drop, a link pasted into the search, or the form for links. */
type Way = 'upload' | 'drop' | 'search' | 'link';

interface PendingSaves {
  /** The newest first, for every wall. */
  saves: readonly PendingSave[];
  /** Ids of what has arrived: it is seen also where the filter would hide it, until that is changed. */
  arrived: readonly string[];
}

export const usePendingSaves = create<PendingSaves>(() => ({ saves: [], arrived: [] }));

const change = (to: (saves: readonly PendingSave[]) => readonly PendingSave[]) =>
  usePendingSaves.setState(({ saves }) => ({ saves: to(saves) }));

export const dropPending = (key: string) => change((saves) => saves.filter((save) => save.key !== key));

/** Shows at once that something is being saved, and how that ends. */
export async function runPendingSave(
  { via, ...pending }: PendingSave & { via: Way },
  save: (folders: string[]) => Promise<SaveAnswer>,
): Promise<void> {
  const { folder, key } = pending;
  change((saves) => [pending, ...saves.filter((other) => other.key !== key)]);
  try {
    const { already, id, title } = await save(folder ? [folder] : []);
    usePendingSaves.setState(({ arrived }) => ({ arrived: [...arrived, id] }));
    dropPending(key);
    if (already) {
      track('inspiration_link_refused:already_saved');
      return noticeChannel('inspirations').showNotice(`You have saved “${title}” before.`);
    }
    track(`inspiration_saved:${via}`);
    tellWithUndo('Saved to Inspirations', () => desktop.inspirations.remove(id));
  } catch (failure) {
    if (via === 'upload' || via === 'drop') {
      track('inspiration_upload_refused:import');
      dropPending(key);
      return tellFailure(failure, "Couldn't save that");
    }
    track('inspiration_link_refused:import');
    const refused = failureSentence(failure, "Couldn't save that");
    change((saves) => saves.map((other) => (other.key === key ? { ...other, refused } : other)));
  }
}
