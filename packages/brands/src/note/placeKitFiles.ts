import type { BrandKit, BrandSpec } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { itemIdOf, visibleSpec } from '@vantora/studio-contracts/brandKits/visibleSpec.ts';
import { KIT_FILES } from '@vantora/studio-contracts/brandKits/kitFilesFolder.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { hashOfFile } from '@vantora/system/files/contentVersion.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import { stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { type KitFile, kitFiles } from '../context/kitFiles.ts';
import { type KitFileCache, type WantedFile, kitFolderName, safeName } from '../files/kitFileCache.ts';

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

interface Wanted extends WantedFile {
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
  lost: { name: string; why: string }[];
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
      mostBytes: largestCopied,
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

/** Brings what films need of a kit to this disk, so that no request waits for it. */
export const warmKit = (cache: KitFileCache, kit: BrandKit): Promise<unknown> =>
  cache.warm(kit.brand_kit_id, wantedOf(kit, visibleSpec(kit), kitFiles(kit)));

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
  const find = () => Promise.all(wanted.map(({ reference }) => cache.file(id, reference)));
  let here = await find();
  if (!here.every(Boolean)) here = (await answerWithin(cache.warm(id, wanted), waitMs)) ?? (await find());

  const placed: PlacedFiles = { logos: [], fonts: [], files: [], coming: 0, lost: [] };
  const taken = new Set<string>();
  const copies = wanted.flatMap((one, at) => {
    const { kind, name, reference } = one;
    const from = here[at];
    if (!from) {
      const why = cache.why(reference!);
      if (why) placed.lost.push({ name, why });
      else placed.coming++;
      return [];
    }
    // Fonts are looked for by family and weight.
    const file = kind === 'fonts' && !taken.has(name) ? `${name}${extname(from)}` : `${name}-${basename(from)}`;
    taken.add(name);
    return [{ ...one, from, path: `${KIT_FILES}${kitFolderName(id)}/${file}` }];
  });
  const landed = await copyMissing(copy, project, copies);
  for (const { isMain, kind, path } of copies) {
    if (!landed.has(path)) placed.coming++;
    else placed[kind].push(path);
    if (isMain && landed.has(path)) placed.main = path;
  }
  return placed;
}

/** Answers which are there; one that takes its time goes on, for the next message. */
async function copyMissing(
  copy: CopyIntoProject,
  project: Folder,
  copies: readonly { from: string; path: ProjectPath }[],
) {
  const landed = new Set<ProjectPath>();
  const missing: { from: string; path: ProjectPath }[] = [];
  for (const { from, path } of copies) {
    if (await isThere(from, join(project, path)).catch(() => false)) landed.add(path);
    else missing.push({ from, path });
  }
  if (!missing.length) return landed;
  const copying = copy(project, missing, (path) => landed.add(path)).catch((failure: unknown) =>
    console.warn('[brandKitNote] kit file copy:', (failure as Error).message),
  );
  await answerWithin(copying, copyMs);
  return new Set(landed);
}
