import type { ListedMedia, MediaRecord } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { mkdirInside, readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withLockFile } from '@vantora/system/locks/withLockFile.ts';
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';

const folder = '.media';
const manifest = `${folder}/manifest.jsonl`;
const busyMs = 10_000;

export interface ManifestEntry extends Pick<ListedMedia, 'agent' | 'description'> {
  name?: string;
}

/** What the makers of media write as `source`, as the list tells it. */
const agents: Record<string, ListedMedia['agent']> = {
  derived: 'made',
  generated: 'made',
  made: 'made',
  search: 'found',
  stock: 'found',
  found: 'found',
  downloaded: 'found',
};

function* recordsIn(text: string): Generator<Record<string, unknown>> {
  for (const line of text.split('\n')) {
    try {
      const record: unknown = JSON.parse(line);
      if (typeof record === 'object' && record !== null) yield record as Record<string, unknown>;
    } catch {
      // Agents write this file too; what is no record is left to them.
    }
  }
}

/** Never through a link: the list may come with a project from elsewhere. */
async function readText(project: Folder): Promise<string> {
  const facts = await unlessMissing(lstat(join(project, manifest)));
  return facts?.isFile() ? (await readInside(project, manifest)).toString('utf8') : '';
}

/** The whole records, as their makers wrote them. */
export async function readMediaRecords(project: Folder): Promise<MediaRecord[]> {
  const isWhole = ({ path, type }: Record<string, unknown>) =>
    typeof path === 'string' && /^[\w-]+$/.test(String(type));
  return [...recordsIn(await readText(project))].filter(isWhole) as unknown as MediaRecord[];
}

export async function readMediaManifest(project: Folder): Promise<Map<ProjectPath, ManifestEntry>> {
  const entries = new Map<ProjectPath, ManifestEntry>();
  for (const { path, source, description } of recordsIn(await readText(project))) {
    if (typeof path !== 'string') continue;
    const words = typeof description === 'string' ? description.trim() : '';
    const agent = typeof source === 'string' ? agents[source] : undefined;
    const name = source === 'ingested' ? words.split(/[/\\]/).at(-1) : undefined;
    entries.set(path.replaceAll('\\', '/').replace(/^(\.\/)+/, ''), {
      ...(agent && { agent }),
      ...(words && { description: words }),
      ...(name && { name }),
    });
  }
  return entries;
}

/** "image_012": one more than any id of the type, in the list or among the files of its folder. */
export function nextMediaId(type: string, text: string, fileNames: readonly string[]): string {
  const numberOf = (name: unknown) =>
    typeof name === 'string' && name.startsWith(`${type}_`)
      ? Number(/^\d+/.exec(name.slice(type.length + 1))?.[0] ?? 0)
      : 0;
  const ids = [...recordsIn(text)].filter((record) => record.type === type).map(({ id }) => id);
  const last = [...ids, ...fileNames].reduce<number>((most, name) => Math.max(most, numberOf(name)), 0);
  return `${type}_${String(last + 1).padStart(3, '0')}`;
}

/** For whoever changes the list or the folders beside it, in this process or another. */
export async function withMediaListLock<Result>(project: Folder, work: () => Promise<Result>): Promise<Result> {
  const lock = join(await mkdirInside(project, folder), '.lock');
  let began = false;
  const begin = () => {
    began = true;
    return work();
  };
  return withLockFile(lock, begin, { limitMs: busyMs }).catch((cause: unknown) => {
    if (began || !(cause instanceof Refusal)) throw cause;
    throw new Refusal('The media list is busy. Try again in a moment.', { cause });
  });
}

/** `make` runs while nobody else can write, and its records get ids that are theirs alone. */
export async function appendMediaRecords(
  project: Folder,
  make: () => Promise<readonly Omit<MediaRecord, 'id'>[]>,
): Promise<MediaRecord[]> {
  return withMediaListLock(project, async () => {
    const records = await make();
    let text = await readText(project);
    if (text && !text.endsWith('\n')) text += '\n';
    const written: MediaRecord[] = [];
    for (const record of records) {
      const names = (await unlessMissing(readdir(join(project, folder, record.type)))) ?? [];
      const whole = { id: nextMediaId(record.type, text, names), ...record };
      text += `${JSON.stringify(whole)}\n`;
      written.push(whole);
    }
    await writeInside(project, manifest, text);
    return written;
  });
}
