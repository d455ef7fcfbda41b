import { readPlain } from '@vantora/system/files/readPlain.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Epoch, Seconds } from '@vantora/studio-contracts/units.ts';
import { newestChangeIn } from '@vantora/studio-server/files/manyFiles.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import type { Stats } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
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
  composition: CompositionFacts;
  /** An example film is no longer as it came. */
  changed?: boolean;
}

export interface CompositionFacts {
  width?: number;
  height?: number;
  seconds?: Seconds;
  /** What the film is about, by its page's title; empty for a page that shows nothing yet. */
  topic?: string;
}

const compositions = new Map<string, { version: string; facts: CompositionFacts }>();
const examples = new Map<string, { version: string; changed: boolean | undefined }>();

export async function readFolderFacts(path: string, isExample = false): Promise<FolderFacts> {
  const folder = await unlessMissing(stat(path));
  if (!folder) {
    return { realPath: path, gone: true, createdAt: 0, mark: '', device: 0, editedAt: 0, composition: {} };
  }
  const [realPath, composition, editedAt] = await Promise.all([
    realpath(path),
    readComposition(path).catch(() => ({})),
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
async function readComposition(project: string): Promise<CompositionFacts> {
  const path = join(project, FILM_PAGE);
  const page = await unlessMissing(stat(path));
  if (!page) return { topic: '' };
  const version = `${page.mtimeMs}:${page.size}:${page.ino}`;
  const known = compositions.get(path);
  if (known?.version === version) return known.facts;
  const facts = compositionFactsIn(await readPlain(path));
  compositions.set(path, { version, facts });
  return facts;
}

const letters: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" };

/** A tag up to its end; quoted values may hold brackets. What is left open reaches to the end, so nothing is read twice. */
const tags = /<[a-z](?:[^<>"']|"[^"]*(?:"|$)|'[^']*(?:'|$))*/gi;

/** By a look at the text: the list needs no more, and hundreds of pages are read for it. */
export function compositionFactsIn(page: string): CompositionFacts {
  const html = page.replace(/<!--[\s\S]*?(?:-->|$)/g, '').replace(/<(script|style)\b[\s\S]*?(?:<\/\1>|$)/gi, '');
  let found: RegExpExecArray | undefined;
  for (const one of html.matchAll(tags)) {
    if (!/\sdata-composition-id\s*=/i.test(one[0])) continue;
    found = one;
    break;
  }
  const { 0: tag = '', index: at = html.length } = found ?? {};
  const inside = html.slice(at + tag.length);
  const title = /<title>([^<]*)/i.exec(html)?.[1]!.replace(/&(\w+|#39);/g, (all, name) => letters[name] ?? all);
  const topic = /<[a-z]/i.test(inside) ? title?.trim() : '';
  const number = (name: string) => {
    const value = Number(new RegExp(`\\s${name}\\s*=\\s*["']?([\\d.]+)`, 'i').exec(tag)?.[1]);
    return value > 0 ? value : undefined;
  };
  const [width, height, seconds] = [number('data-width'), number('data-height'), number('data-duration')];
  return {
    ...(width && height && Number.isInteger(width) && Number.isInteger(height) && { width, height }),
    ...(seconds && { seconds }),
    ...(topic !== undefined && { topic }),
  };
}
