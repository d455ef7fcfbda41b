/*
 * Runs a model download and tells its progress through one store that the whole window shares.
 * Each call takes a number, and only the holder of the newest may write to the store, so an older
 * one that is still running cannot overwrite it.
 */
import { create } from 'zustand';

export type ImageStatus = Awaited<ReturnType<typeof desktop.image.status>>;

export type ModelDownload =
  | { at: 'idle' }
  /** Bytes. */
  | { at: 'downloading'; ids: readonly string[]; received: number; total: number }
  | { at: 'failed'; ids: readonly string[] };

export const useModelDownload = create<ModelDownload>(() => ({ at: 'idle' }));

/** Only the latest download says how it goes. */
let latest = 0;

/** False: called off, failed, or a later one took its place. */
export async function downloadImageModels(
  { models, runtimeBytes }: Pick<ImageStatus, 'models' | 'runtimeBytes'>,
  ids: readonly string[],
  image: Pick<typeof desktop.image, 'ensureModels' | 'onModelProgress'> = desktop.image,
): Promise<boolean> {
  const mine = ++latest;
  // The runtime's bytes count in each total; an id without a known size adds nothing.
  const total = ids.reduce((sum, id) => sum + (models[id] ?? 0), runtimeBytes);
  const received = new Map<string, number>();
  // `true` replaces the state; merged, 'idle' would keep the old `ids` and byte counts.
  const tell = (state: ModelDownload) => mine === latest && useModelDownload.setState(state, true);
  tell({ at: 'downloading', ids, received: 0, total });
  const stop = image.onModelProgress((progress) => {
    if (progress.id !== 'runtime' && !ids.includes(progress.id)) return;
    // Reports carry running figures, so the latest overwrites and is not added.
    received.set(progress.id, progress.received);
    tell({ at: 'downloading', ids, received: [...received.values()].reduce((sum, one) => sum + one, 0), total });
  });
  try {
    const ready = await image.ensureModels([...ids]);
    tell({ at: 'idle' });
    return ready && mine === latest;
  } catch (failure) {
    console.warn('[pictures]', failure);
    tell({ at: 'failed', ids });
    return false;
  } finally {
    stop();
  }
}
