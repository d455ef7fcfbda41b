import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Epoch, Seconds } from '@vantora/studio-contracts/units.ts';
import { newestChangeIn } from '@vantora/studio-server/files/manyFiles.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import type { Stats } from 'node:fs';
import { readFile, realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';

import { filmDigest } from '../filmDigest.ts';
import { readFolderManifest } from '../manifest.ts';

/** What a project's folder tells of it. */
export interface FolderFacts {
  realPath: string;
  gone: boolean;
  createdAt: Epoch;
  /** Stays with the folder when it is moved on its drive. */
  mark: string;
  device: number;
  /** The newest change of what the film is made of; 0 when unknown. */
  editedAt: Epoch;
  composition: CompositionSize;
  /** An example film is no longer as it came. */
  changed?: boolean;
}

export interface CompositionSize {
  width?: number;
  height?: number;
  seconds?: Seconds;
}

const sizes = new Map<string, { version: string; size: CompositionSize }>();
const examples = new Map<string, { version: string; changed: boolean | undefined }>();

export async function readFolderFacts(path: string, isExample = false): Promise<FolderFacts> {
  const folder = await unlessMissing(stat(path));
  if (!folder) {
    return { realPath: path, gone: true, createdAt: 0, mark: '', device: 0, editedAt: 0, composition: {} };
  }
  const [realPath, composition, editedAt] = await Promise.all([
    realpath(path),
    readCompositionSize(path).catch(() => ({})),
    newestChangeIn(path).catch(() => 0),
  ]);
  const createdAt = Math.floor(folder.birthtimeMs);
  const changed = isExample ? await isChanged(path, `${editedAt}:${folder.mtimeMs}`).catch(() => undefined) : undefined;
  const facts = { realPath, gone: false, createdAt, mark: folderMarkOf(folder), device: folder.dev, editedAt };
  return { ...facts, composition, ...(changed !== undefined && { changed }) };
}

async function isChanged(project: string, version: string): Promise<boolean | undefined> {
  if (examples.get(project)?.version !== version) {
    const { filmDigest: asItCame } = await readFolderManifest(project);
    examples.set(project, { version, changed: asItCame ? asItCame !== (await filmDigest(project)) : undefined });
  }
  return examples.get(project)!.changed;
}

export function folderMarkOf({ birthtimeMs, ino }: Stats): string {
  return `${Math.floor(birthtimeMs)}:${ino}`;
}

/** Read again only when `index.html` has changed. */
async function readCompositionSize(project: string): Promise<CompositionSize> {
  const path = join(project, FILM_PAGE);
  const facts = await unlessMissing(stat(path));
  if (!facts) return {};
  const version = `${facts.mtimeMs}:${facts.size}:${facts.ino}`;
  const known = sizes.get(path);
  if (known?.version === version) return known.size;
  const size = compositionSizeIn(await readFile(path, 'utf8'));
  sizes.set(path, { version, size });
  return size;
}

/** From the root's own tag: the list needs no more, and hundreds of pages are read for it. */
export function compositionSizeIn(html: string): CompositionSize {
  const tag = /<[a-z][^<>]*\sdata-composition-id\s*=[^<>]*>/i.exec(html.replace(/<!--[\s\S]*?-->/g, ''))?.[0] ?? '';
  const number = (name: string) => {
    const value = Number(new RegExp(`\\s${name}\\s*=\\s*["']?([\\d.]+)`, 'i').exec(tag)?.[1]);
    return value > 0 ? value : undefined;
  };
  const [width, height, seconds] = [number('data-width'), number('data-height'), number('data-duration')];
  return {
    ...(width && height && Number.isInteger(width) && Number.isInteger(height) && { width, height }),
    ...(seconds && { seconds }),
  };
}
