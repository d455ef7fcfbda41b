import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readInside, writeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { mkdir } from 'node:fs/promises';
import { z } from 'zod';
import type { CatalogItem } from './readCatalog.ts';

/** `vantora.json`: which items a project has. Whatever else stands in it stays. */
const manifest = z.looseObject({
  items: z.array(z.looseObject({ name: z.string() })).default([]),
});
/** `vantora.lock.json`: by item, the hash that each of its files had when it was written. */
const lock = z.looseObject({
  items: z.record(z.string(), z.record(z.string(), z.string())).default({}),
});

export interface AddedItem {
  name: string;
  written: string[];
  /** Files that the person has changed, or had under that name before: they stay as they are. */
  kept: string[];
  /** For a block: the element that mounts it, still without a start and a track. */
  snippet?: string;
}

/** Copies an item into a project. From then on it is the project's own, to be changed like any page. */
export async function addItem(
  { name, type, title, files }: CatalogItem,
  { catalog, project, force }: { catalog: string; project: string; force: boolean },
): Promise<AddedItem> {
  await mkdir(project, { recursive: true });
  const [listed, locked] = await Promise.all([
    readRecord(project, 'vantora.json', manifest),
    readRecord(project, 'vantora.lock.json', lock),
  ]);
  const hashes = { ...locked.items[name] };
  const added: AddedItem = { name, written: [], kept: [] };
  for (const path of files) {
    const [content, there] = await Promise.all([readInside(catalog, path), unlessMissing(readInside(project, path))]);
    const isSame = there?.equals(content) === true;
    if (there && !isSame && !force && contentHash(there) !== hashes[path]) {
      added.kept.push(path);
      continue;
    }
    hashes[path] = contentHash(content);
    if (isSame) continue;
    await writeInside(project, path, content);
    added.written.push(path);
  }

  const target = files[0]!;
  const facts = type === 'block' ? compositionFactsOf(String(await readInside(project, target))) : null;
  const entry = { name, type, target, ...(facts && { compositionId: facts.compositionId }) };
  await writeJsonInside(project, 'vantora.lock.json', { ...locked, items: { ...locked.items, [name]: hashes } });
  await writeJsonInside(project, 'vantora.json', {
    ...listed,
    items: [...listed.items.filter((one) => one.name !== name), entry],
  });
  if (!facts) return added;
  const { compositionId, duration, width, height } = facts;
  const mount = `data-composition-id="${compositionId}" data-composition-src="${target}" data-duration="${duration ?? 5}"`;
  const box = `data-width="${width}" data-height="${height}" style="position: absolute; inset: 0"`;
  return {
    ...added,
    snippet: `<div id="${name}" ${mount} data-track-kind="graphics" data-label="${title}" ${box}></div>`,
  };
}

async function readRecord<Shape extends z.ZodType>(
  project: string,
  path: string,
  shape: Shape,
): Promise<z.output<Shape>> {
  const text = await unlessMissing(readInside(project, path));
  try {
    return shape.parse(text ? JSON.parse(String(text)) : {});
  } catch (cause) {
    throw new Refusal(`${path} of this project is damaged. Mend or remove it, then add the item again.`, { cause });
  }
}
