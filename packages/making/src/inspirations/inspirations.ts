import type {
  FiledInspiration,
  Inspiration,
  NewInspiration,
  SavedInspirations,
} from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { createInspirationList } from './inspirationList.ts';
import {
  addressOf,
  clipFile,
  inspirationId,
  inspirationRecord,
  isKept,
  posterFile,
  publicInspiration,
  type InspirationRecord,
} from './inspirationRecord.ts';
import { createSaveInspiration } from './saveInspiration.ts';

interface InspirationParts {
  /** Holds the list, and a picture and a clip of what has one. */
  folder: Folder;
  changed: (list: SavedInspirations) => void;
  importClip: (link: string, signal: AbortSignal) => Promise<string | undefined>;
  signal: AbortSignal;
}

const notBack = "That inspiration can't be put back.";

/** What the person keeps to make films from. */
export function createInspirations({ changed, folder, importClip, signal }: InspirationParts) {
  const list = createInspirationList(folder, changed);
  const saveNow = createSaveInspiration({ folder, importClip, list, signal });
  /** Pages do not have all of a record. */
  const removed = new Map<string, InspirationRecord>();

  /** What was removed can be put back until the app ends, so its files go at the next launch. */
  const swept = sweep().catch((failure: unknown) => noteError(failure, 'sweepInspirations'));
  async function sweep() {
    const names = (await unlessMissing(readdir(folder))) ?? [];
    const kept = await list.ids();
    const isLeft = (name: string) => {
      const [id = '', ending] = name.split('.');
      return name.startsWith('.incoming-') || (/^(?:mp4|poster)$/.test(ending ?? '') && !kept.has(id));
    };
    for (const name of names.filter(isLeft)) await rm(join(folder, name), { recursive: true, force: true });
  }
  async function save(what: NewInspiration) {
    await swept;
    return saveNow(what);
  }

  return {
    ...list,
    save,
    async remove(id: string): Promise<Inspiration> {
      const record = await list.remove(id);
      removed.set(id, record);
      return publicInspiration(record);
    },
    async putBack(value: unknown): Promise<Inspiration> {
      const given = inspirationRecord.safeParse(value).data;
      if (!given) throw new Refusal(notBack);
      const record = removed.get(given.id) ?? given;
      const hasPoster = await unlessMissing(stat(posterFile(folder, record.id)));
      const { clip, posterType = 'image/webp', ...rest } = record;
      const hasClip = !isKept(clip) || (await unlessMissing(stat(clipFile(folder, record.id))));
      return list.putBack({
        ...rest,
        ...(clip !== undefined && hasClip && { clip }),
        poster: hasPoster ? addressOf(record.id, 'poster') : '',
        ...(hasPoster && { posterType }),
      });
    },
    /** Puts it into a folder, and out of `from`; what is not saved yet is saved there. */
    async file(
      what: { id: string } | { save: NewInspiration },
      to: string,
      from?: string,
    ): Promise<FiledInspiration | null> {
      if ('id' in what) return list.move(what.id, to, from);
      const { already, id, title } = await save({ ...what.save, folders: [to] });
      return already ? list.move(id, to, from) : { id, title };
    },
    /** The files that are kept of it, for whoever may see them. */
    async filesOf(id: string): Promise<{ poster?: { file: string; type: string }; clip?: string }> {
      const record = inspirationId.safeParse(id).success ? await list.find(id) : undefined;
      return {
        ...(record?.posterType && { poster: { file: posterFile(folder, id), type: record.posterType } }),
        ...(isKept(record?.clip) && { clip: clipFile(folder, id) }),
      };
    },
  };
}
