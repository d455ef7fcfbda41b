import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

/** The media that lie right in a folder, in the order in which a camera numbers them. Nothing for what is no folder. */
export async function mediaInFolder(path: string): Promise<string[] | undefined> {
  const entries = await readdir(path, { withFileTypes: true }).catch(() => undefined);
  const names = entries?.filter((entry) => entry.isFile()).map(({ name }) => name);
  const media = names?.filter((name) => !name.startsWith('.') && isMedia(name));
  return media?.sort((a, b) => a.localeCompare(b, 'en', { numeric: true })).map((name) => join(path, name));
}
