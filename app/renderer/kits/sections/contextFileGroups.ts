import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { contextFiles, notRemoved, type KitFile } from '../kitRecord.ts';

export interface ContextGroup {
  key: string;
  name: string;
  /** What else there is to say of it. */
  meta: string;
  itemIds: string[];
  folder: boolean;
}

/** Files of a folder stand as that folder, in the order in which they came. */
export function contextFileGroups(kit: BrandKit): ContextGroup[] {
  const groups = new Map<string, ContextGroup>();
  for (const file of notRemoved(kit, contextFiles(kit))) {
    const segments = file.name.split('/');
    const folder = segments.length > 1;
    const key = folder ? `folder:${segments[0]}` : file.itemId;
    const group = groups.get(key) ?? { key, name: segments[0]!, meta: '', itemIds: [], folder };
    group.itemIds.push(file.itemId);
    const files = group.itemIds.length;
    group.meta = folder ? `Folder · ${files === 1 ? '1 file' : `${files} files`}` : metaOf(file);
    groups.set(key, group);
  }
  return [...groups.values()];
}

const metaOf = ({ name }: KitFile): string => /\.([^.]+)$/.exec(name)?.[1]?.toUpperCase() ?? 'File';
