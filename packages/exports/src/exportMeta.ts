import { storedChoices, type ExportChoices } from '@vantora/studio-contracts/exports/exportChoices.ts';
import type { FinishedExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { readInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import type { FolderReads } from '@vantora/projects/list/folderReads.ts';
import { readReceived } from '@vantora/media/received/receivedFiles.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { readdir, realpath, stat } from 'node:fs/promises';
import { basename, dirname, extname, isAbsolute, join } from 'node:path';

/** What an export leaves in its project: `renders/<id>.meta.json`. Every field may be missing in a file of an older version. */
export interface RenderMeta {
  status?: 'complete' | 'failed';
  error?: string;
  diagnostics?: object;
  /** The saved video. */
  exportedTo?: string;
  /** The project as it was called then, and its mark, which a moved folder keeps and a copy does not. */
  folder?: Folder;
  folderMark?: string;
  /** Equal to the project's signature as long as the film has not changed since. */
  fingerprint?: string;
  settings?: ExportChoices;
  label?: string;
  durationMs?: number;
  cloud?: boolean;
  audioLoweredDb?: number;
  /** One clip alone, not the film. */
  clip?: boolean;
  copyOf?: string;
  /** The person has taken it off the list. */
  dismissed?: boolean;
  /** When it was made, where the record has been written again since. */
  madeAt?: Epoch;
}

export interface MetaEntry {
  id: string;
  at: Epoch;
  record: RenderMeta;
}

const ending = '.meta.json';
const videoEnding = /\.(mp4|webm|mov)$/i;
const metaPath = (id: string) => `renders/${id}${ending}`;

export const isExportRecord = (path: string): boolean => dirname(path) === 'renders' && path.endsWith(ending);

export async function recordMeta(project: Folder, id: string, meta: RenderMeta): Promise<void> {
  await writeJsonInside(project, metaPath(id), meta);
}

export async function readMeta(project: Folder, id: string): Promise<RenderMeta | undefined> {
  if (!/^[\w-]+$/.test(id)) return undefined;
  try {
    const record: unknown = JSON.parse((await readInside(project, metaPath(id))).toString('utf8'));
    return typeof record === 'object' && record !== null ? plainMeta(record) : undefined;
  } catch {
    return undefined;
  }
}

/** Projects travel: of a record only what has the right type counts. */
function plainMeta(record: RenderMeta): RenderMeta {
  const meta = { ...record };
  for (const name of ['error', 'exportedTo', 'folder', 'folderMark', 'fingerprint', 'label', 'copyOf'] as const)
    if (typeof meta[name] !== 'string') delete meta[name];
  for (const name of ['durationMs', 'audioLoweredDb', 'madeAt'] as const)
    if (typeof meta[name] !== 'number') delete meta[name];
  if (typeof meta.settings === 'object' && meta.settings) meta.settings = storedChoices(meta.settings);
  else delete meta.settings;
  return meta;
}

/** The project's own exports, newest first. Those that came with a copied or received folder are another project's. */
export async function listMeta(project: Folder): Promise<MetaEntry[]> {
  const names = (await readdir(join(project, 'renders')).catch(() => [])).filter((name) => name.endsWith(ending));
  const isOwn = await ownershipIn(project);
  const entries = names.map(async (name) => {
    const id = name.slice(0, -ending.length);
    const [facts, record] = await Promise.all([
      unlessMissing(stat(join(project, 'renders', name))).catch(() => undefined),
      readMeta(project, id),
    ]);
    return facts && record && isOwn(id, record) ? [{ id, at: record.madeAt ?? Math.round(facts.mtimeMs), record }] : [];
  });
  return (await Promise.all(entries)).flat().sort((one, other) => other.at - one.at);
}

/** Takes an export off the list. It keeps its place among the others, or it would count as the latest. */
export async function dismissExport(project: Folder, id: string): Promise<void> {
  const { at, record } = (await listMeta(project)).find((entry) => entry.id === id) ?? {};
  if (record?.status === 'complete') await recordMeta(project, id, { ...record, dismissed: true, madeAt: at });
}

/** Who sends a project can guess the path that it will have, but not its mark. */
async function ownershipIn(project: Folder) {
  const [mark, isReceived] = await Promise.all([folderIdentity(project).catch(() => undefined), readReceived(project)]);
  return (id: string, { folder, folderMark }: RenderMeta): boolean => {
    if (folder === undefined) return false;
    if (folderMark !== undefined && folderMark === mark) return true;
    return pathKey(folder) === pathKey(project) && !isReceived(metaPath(id));
  };
}

const isVideo = (path: string | undefined): path is string =>
  path !== undefined && isAbsolute(path) && !path.startsWith('\\\\') && videoEnding.test(path);

export interface LatestExport {
  id: string;
  at: Epoch;
  path: string;
  filename: string;
  fingerprint: string | undefined;
  settings: ExportChoices | null;
  cloud: boolean;
}

/** The latest export of the whole film. `strict`: the newest whose video still lies where it was saved. */
export async function latestExport(project: Folder, { strict = false } = {}): Promise<LatestExport | null> {
  for (const { at, id, record } of await listMeta(project)) {
    const { clip, cloud, exportedTo, fingerprint, settings, status } = record;
    if (clip || status !== 'complete' || !isVideo(exportedTo)) continue;
    if (strict && !(await isInPlace(exportedTo))) continue;
    return {
      id,
      at,
      path: exportedTo,
      filename: id + extname(exportedTo),
      fingerprint,
      settings: settings ?? null,
      cloud: cloud === true,
    };
  }
  return null;
}

/** For whoever hands the film to others: the newest export decides alone, since an older one shows another film. */
export async function latestFilmExportNow(project: Folder): Promise<LatestExport | null> {
  const latest = await latestExport(project);
  return latest && (await isInPlace(latest.path)) ? latest : null;
}

const isInPlace = (video: string) =>
  answerFrom('export folder', () => stat(video)).then(
    (facts) => facts.isFile(),
    () => false,
  );

export type ResolvedExport = { real: string; size: number } | { silentIn: Folder } | 'missing';

/** The file behind an export's short name: only what the project's own record names, and only a video. */
export async function resolveExportFile(
  project: Folder,
  filename: string,
  reads: Pick<FolderReads, 'read'>,
): Promise<ResolvedExport> {
  if (!/^[\w-]+\.(mp4|webm|mov)$/i.test(filename)) return 'missing';
  const id = filename.slice(0, -extname(filename).length);
  const record = await readMeta(project, id);
  const isOwn = await ownershipIn(project);
  if (!record || !isOwn(id, record) || !isVideo(record.exportedTo)) return 'missing';
  const { exportedTo } = record;
  if (extname(exportedTo).toLowerCase() !== extname(filename).toLowerCase()) return 'missing';
  const found = await reads.read(dirname(exportedTo), `export ${filename}`, async () => {
    const real = await realpath(exportedTo).catch(() => '');
    const isSame = extname(real).toLowerCase() === extname(filename).toLowerCase();
    const facts = isSame ? await stat(real) : undefined;
    return facts?.isFile() ? { real, size: facts.size } : 'missing';
  });
  return found ?? { silentIn: dirname(exportedTo) };
}

export async function listFinishedExports(
  project: Folder,
  { reads, nameOf }: { reads: Pick<FolderReads, 'read'>; nameOf: (folder: Folder) => string },
): Promise<FinishedExport[]> {
  const finished = (await listMeta(project)).map(async ({ id, at, record }): Promise<FinishedExport[]> => {
    const { audioLoweredDb, cloud, copyOf, dismissed, durationMs, exportedTo, label, status } = record;
    if (status !== 'complete' || dismissed || !isVideo(exportedTo)) return [];
    const filename = id + extname(exportedTo);
    const found = await resolveExportFile(project, filename, reads);
    return [
      {
        id,
        label: label ?? basename(exportedTo),
        filename,
        savedAs: basename(exportedTo),
        savedIn: nameOf(dirname(exportedTo)),
        gone: found === 'missing',
        ...(typeof found === 'object' && 'silentIn' in found && { silent: true as const }),
        status,
        size: typeof found === 'object' && 'real' in found ? found.size : 0,
        createdAt: at,
        ...(durationMs !== undefined && { durationMs }),
        ...(copyOf !== undefined && { copyOf }),
        ...(cloud === true && { cloud }),
        ...(audioLoweredDb !== undefined && { audioLoweredDb }),
      },
    ];
  });
  return (await Promise.all(finished)).flat();
}
