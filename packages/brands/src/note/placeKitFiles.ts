import type { BrandKit, BrandSpec } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { itemIdOf } from '@vantora/studio-contracts/brandKits/visibleSpec.ts';
import { KIT_FILES } from '@vantora/studio-contracts/brandKits/kitFilesFolder.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { hashOfFile } from '@vantora/system/files/contentVersion.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import { stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import type { KitFile } from '../context/kitFiles.ts';
import { type KitFileCache, kitFolderName, safeName } from '../files/kitFileCache.ts';

/** For copies into the project. */
export const copyMs = 500;
/** Larger ones would fill every project that the kit is used in. */
const largestCopied = 8 * 2 ** 20;

/** Puts files of this disk into a project as the app's own: no step of its history. `onLanded` hears of each. */
export type CopyIntoProject = (
  project: Folder,
  files: readonly { from: string; path: ProjectPath }[],
  onLanded: (path: ProjectPath) => void,
) => Promise<void>;

interface Wanted {
  reference: string | undefined;
  /** Of its copy, without the ending; the cached file's own name is added to those of logos. */
  name: string;
  kind: 'logos' | 'fonts' | 'files';
  isMain?: boolean;
}

export interface PlacedFiles extends Record<Wanted['kind'], ProjectPath[]> {
  main?: ProjectPath;
  /** Still on their way, for the next message. */
  coming: number;
  /** Not to be had. */
  lost: number;
}

function wantedOf({ identity_mark_id: main }: BrandKit, spec: BrandSpec, files: readonly KitFile[]): Wanted[] {
  return [
    ...(spec.marks ?? []).map((mark): Wanted => ({
      reference: mark.path,
      name: safeName(mark.note || mark.name) || 'logo',
      kind: 'logos',
      isMain: itemIdOf('marks', mark) === main,
    })),
    ...(spec.fonts ?? []).map(({ family, hosted_url: reference, weight = 400 }): Wanted => ({
      reference,
      name: `${safeName(family) || 'font'}-${weight}`,
      kind: 'fonts',
    })),
    ...files.map(({ asset_path: reference, name }): Wanted => ({
      reference,
      name: safeName(name.slice(0, name.length - extname(name).length)) || 'file',
      kind: 'files',
    })),
  ].filter(({ reference }) => reference);
}

async function isThere(from: string, to: string): Promise<boolean> {
  const [source, copy] = await Promise.all([stat(from), unlessMissing(stat(to))]);
  if (copy?.size !== source.size) return false;
  const [one, other] = await Promise.all([hashOfFile(from), hashOfFile(to)]);
  return one === other;
}

interface PlaceParts {
  cache: KitFileCache;
  copy: CopyIntoProject;
  /** How long files that are not on this disk yet are waited for. */
  waitMs: number;
}

/** A kit's logos, fonts and small files in the project, where an agent can use them. What is there already stays untouched. */
export async function placeKitFiles(
  { cache, copy, waitMs }: PlaceParts,
  project: Folder,
  kit: BrandKit,
  { files, spec }: { spec: BrandSpec; files: readonly KitFile[] },
): Promise<PlacedFiles> {
  const id = kit.brand_kit_id;
  const wanted = wantedOf(kit, spec, files);
  const references = wanted.map(({ reference }) => reference);
  const cached = await Promise.all(references.map((reference) => cache.file(id, reference)));
  const here = cached.every(Boolean) ? cached : ((await answerWithin(cache.warm(id, references), waitMs)) ?? cached);

  const placed: PlacedFiles = { logos: [], fonts: [], files: [], coming: 0, lost: 0 };
  const copies: { from: string; path: ProjectPath }[] = [];
  const landed = new Set<ProjectPath>();
  const taken = new Set<ProjectPath>();
  const paths: (ProjectPath | undefined)[] = [];
  for (const [at, { kind, name }] of wanted.entries()) {
    const from = here[at] ?? (await cache.file(id, references[at]));
    const isLarge = from && kind === 'files' && (await stat(from)).size > largestCopied;
    if (!from || isLarge) {
      if (!from) placed[cache.why(references[at]!) ? 'lost' : 'coming']++;
      paths.push(undefined);
      continue;
    }
    // Fonts are looked for by family and weight.
    const file = kind === 'fonts' && !taken.has(name) ? `${name}${extname(from)}` : `${name}-${basename(from)}`;
    taken.add(name);
    const path = `${KIT_FILES}${kitFolderName(id)}/${file}`;
    paths.push(path);
    if (await isThere(from, join(project, path)).catch(() => false)) landed.add(path);
    else copies.push({ from, path });
  }
  if (copies.length) {
    const copying = copy(project, copies, (path) => landed.add(path)).catch((failure: unknown) => {
      console.warn('[brandKitNote] kit file copy:', (failure as Error).message);
      return 'failed' as const;
    });
    const ended = await answerWithin(copying, copyMs);
    const left = copies.filter(({ path }) => !landed.has(path)).length;
    placed[ended === 'failed' ? 'lost' : 'coming'] += left;
  }
  for (const [at, path] of paths.entries()) {
    if (!path || !landed.has(path)) continue;
    const { isMain, kind } = wanted[at]!;
    placed[kind].push(path);
    if (isMain) placed.main = path;
  }
  return placed;
}
