import { versionPieces, type VersionTree } from '@vantora/studio-contracts/podcast/versions.ts';
import { versionPath } from '@vantora/studio-contracts/podcast/versionTree.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { basename, join } from 'node:path';
import { z } from 'zod';
import { records } from '../projectPaths.ts';

/** Lies in Main's folder, and can come with a folder that the person was given: every field is checked. */
export interface VersionsFile {
  schema: 1;
  /** All versions of one recording's edit have this name in common, whatever their folders are called. */
  family: string;
  tree: VersionTree;
  /** By version: the name of its folder. */
  folders: Record<string, string>;
  /** By version: pieces that are still to be made again there. */
  pending: Record<string, string[]>;
}

/** Lies in the folder of every other version. */
export interface VersionMark {
  /** The name of Main's folder. */
  root: string;
  family: string;
  version: string;
  /** What the version is made for. */
  format?: string;
  /** The clip that this version is. */
  clip?: { id: string; title: string; start: number; end: number };
}

const id = z.string().min(1);
/** A name that leads nowhere else. */
const folderName = id.refine((name) => name === basename(name) && !['.', '..'].includes(name) && !/[\\/\0]/.test(name));

const tree = z
  .object({
    nodes: z.array(
      z.object({
        id,
        parent: id.nullable(),
        piece: z.enum(versionPieces),
        settings: z.record(z.string(), z.unknown()),
        label: z.string(),
        summary: z.string(),
      }),
    ),
    versions: z
      .array(z.object({ id, name: z.string(), color: z.string().regex(/^#[\da-f]{6}$/i), leaf: id.nullable() }))
      .min(1),
    active: id,
  })
  .refine(({ nodes, versions, active }) => {
    const known = new Set(nodes.map((node) => node.id));
    const isKnown = (one: string | null) => one === null || known.has(one);
    const isWhole = known.size === nodes.length && versions.some((version) => version.id === active);
    return isWhole && [...nodes.map(({ parent }) => parent), ...versions.map(({ leaf }) => leaf)].every(isKnown);
  })
  .refine(({ nodes }) => nodes.every((node) => endsAtFirst(node.id, nodes)));

const file = z.object({
  schema: z.literal(1),
  family: id,
  tree,
  folders: z.record(id, folderName),
  pending: z.record(id, z.array(id)).default({}),
});

const mark = z.object({
  root: folderName,
  family: id,
  version: id,
  format: id.optional(),
  clip: z.object({ id, title: z.string(), start: z.number(), end: z.number() }).optional(),
});

/** A circle of pieces would hang whoever follows it. */
function endsAtFirst(start: string, nodes: readonly { id: string; parent: string | null }[]): boolean {
  let at: string | null = start;
  for (let steps = 0; at !== null; steps += 1) {
    if (steps > nodes.length) return false;
    at = nodes.find((node) => node.id === at)?.parent ?? null;
  }
  return true;
}

/** Nothing where there are no versions, or none that can be read. */
export async function readVersions(root: Folder): Promise<VersionsFile | undefined> {
  return file.safeParse(await readKept(join(root, records.versions), {})).data as VersionsFile | undefined;
}

export async function writeVersions(root: Folder, versions: Omit<VersionsFile, 'schema'>): Promise<void> {
  const { family, tree: kept, folders, pending } = versions;
  const left = kept.versions.map((version) => {
    const path = new Set(versionPath(kept, version.id).map((node) => node.id));
    return [version.id, (pending[version.id] ?? []).filter((node) => path.has(node))] as const;
  });
  const owed = Object.fromEntries(left.filter(([, nodes]) => nodes.length));
  await writeKept(join(root, records.versions), { schema: 1, family, tree: kept, folders, pending: owed });
}

export async function readVersionMark(project: Folder): Promise<VersionMark | undefined> {
  return mark.safeParse(await readKept(join(project, records.versionOf), {})).data as VersionMark | undefined;
}

export async function writeVersionMark(project: Folder, value: VersionMark): Promise<void> {
  await writeKept(join(project, records.versionOf), value);
}
