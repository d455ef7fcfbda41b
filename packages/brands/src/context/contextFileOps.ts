/*
 * Adds, replaces and removes the files that give a kit its context. Adding goes through
 * `addFiles`, and taking away is a "drop" verdict on the item. Replacing and removing first read
 * the kit, to make sure that the item is one of its context files.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { basename, posix } from 'node:path';
import type { KitClient } from '../client/kitClient.ts';
import { CONTEXT_FIELDS, type ItemFields, type KitFileAdder } from '../files/kitFileAdder.ts';
import { endingOf } from '../files/uploadKinds.data.ts';
import type { CollectedFile, CollectedFiles } from './collectContextFiles.ts';
import { contextFiles } from './kitFiles.ts';

/**
 * For assets the name is also put into the note, so the place in the chosen folder is kept with
 * the item.
 */
const rowOf =
  (fields: ItemFields) =>
  ({ file, name }: Pick<CollectedFile, 'file' | 'name'>) => ({
    path: file,
    fields: fields.category === 'assets' ? { ...fields, note: name } : fields,
  });

/** An earlier file's name with the new one's ending: programs go by that. */
function namedLike(name: string, file: string): string {
  const ending = endingOf(file);
  // A new file without an ending, or with the same one, changes nothing about the name.
  if (!ending || endingOf(name) === ending) return name;
  // "brief/tone.md" replaced by a PDF loses the 3 characters of ".md" and becomes
  // "brief/tone.pdf", so it stays in its folder.
  return `${name.slice(0, name.length - posix.extname(name).length)}.${ending}`;
}

export function createContextFileOps(
  client: Pick<KitClient, 'read' | 'verdict'>,
  { addFiles }: Pick<KitFileAdder, 'addFiles'>,
) {
  // Reads the kit anew each time, so an item that was dropped meanwhile is refused before anything
  // is written.
  async function find(kitId: string, itemId: string) {
    const file = contextFiles(await client.read(kitId)).find((one) => one.itemId === itemId);
    if (!file) throw new Refusal(`The kit has no context file with itemId ${itemId}.`);
    return file;
  }

  return {
    addContextFiles: (kitId: string, revision: number, files: readonly Pick<CollectedFile, 'file' | 'name'>[]) =>
      addFiles(kitId, revision, files.map(rowOf(CONTEXT_FIELDS))),

    /** What was collected: texts as context, pictures as what the product looks like, videos as files to use. */
    addCollected: (kitId: string, revision: number, { context, images, videos }: CollectedFiles) =>
      addFiles(kitId, revision, [
        ...context.map(rowOf(CONTEXT_FIELDS)),
        ...images.map(rowOf({ category: 'surfaces' })),
        ...videos.map(rowOf({ category: 'assets' })),
      ]),

    async replaceFile(kitId: string, revision: number, itemId: string, file: string): Promise<BrandKit> {
      const old = await find(kitId, itemId);
      const name = namedLike(old.name, file);
      // The new file goes in before the old one is dropped. If the second step fails, the kit has
      // both files and not neither.
      const added = await addFiles(kitId, revision, [rowOf(CONTEXT_FIELDS)({ file, name: name || basename(file) })]);
      // Adding moves the kit on, so the drop names the revision that came back, or the caller's
      // where none did.
      return client.verdict(kitId, added?.revision ?? revision, itemId, 'drop');
    },

    async removeFile(kitId: string, revision: number, itemId: string): Promise<BrandKit> {
      // Called for its refusal alone: without it, the id of any other item, such as a mark, would
      // be sent to be dropped.
      await find(kitId, itemId);
      return client.verdict(kitId, revision, itemId, 'drop');
    },
  };
}
