/*
 * Searches a chosen folder for projects, depth first and in the order of names, and on request for
 * Remotion projects too. `visit` reads one folder and either records it as a project or goes on
 * into those subfolders that `enter` lets through. Both fill the same `scan`, and `seen` holds the
 * real paths already entered, so that links cannot lead in circles. Reaching a limit is no error:
 * the search ends with what it has and sets `truncated`.
 */
import { readPlain } from '@vantora/system/files/readPlain.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { normalize } from '@vantora/system/paths/pathKey.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import type { Dirent } from 'node:fs';
import { readdir, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, isAbsolute, join } from 'node:path';

import { type FoundManifest, readProjectManifest } from '../manifest.ts';
import { isRecord, isVantoraProject, namesIn } from '../projectFolder.ts';
import { guardedPackage, prunedName } from '../unsearchedFolders.ts';

export interface ScanOptions {
  /**
   * Remotion projects count towards this too.
   */
  maxProjects?: number;
  /** Folders below the chosen one. */
  maxDepth?: number;
  /**
   * Counts the folders visited, not the files in them.
   */
  maxEntries?: number;
  /**
   * An abort does not throw; it ends the search as a limit does.
   */
  signal?: AbortSignal;
  /** Follows links to folders. */
  links?: boolean;
  /** Looks for Remotion projects too. */
  remotion?: boolean;
}

export type FoundProject = { sourcePath: string; name: string } & FoundManifest;

export interface SourceScan {
  sourcePath: string;
  projects: FoundProject[];
  remotion: { sourcePath: string; name: string }[];
  /** The search stopped early. */
  truncated: boolean;
  /** Guarded folders that were not looked into. */
  passedOver: string[];
}

/** Finds the projects in a folder that the person has chosen: the folder itself, or those below it. */
export async function scanProjectSource(
  path: string,
  { maxProjects = 500, maxDepth = 6, maxEntries = 50_000, signal, links = true, remotion = false }: ScanOptions = {},
): Promise<SourceScan> {
  if (typeof path !== 'string' || !isAbsolute(path)) throw new Refusal('Choose an absolute project folder.');
  // Fails with ENOENT for a folder that is gone, which the caller may turn into a sentence of its
  // own.
  const root = await realpath(normalize(path));
  if (!(await stat(root)).isDirectory()) {
    throw new Refusal('Choose a project folder or a folder containing Vantora projects.');
  }
  const scan: SourceScan = { sourcePath: root, projects: [], remotion: [], truncated: false, passedOver: [] };
  const seen = new Set([root]);
  let visits = 0;

  const mustStop = () => {
    // Checked on entering a folder: with a limit of 500, the search is cut short at the first
    // folder visited after the 500th find, whether or not that folder holds a project.
    const isFull = scan.projects.length + scan.remotion.length >= maxProjects;
    if (isFull || visits > maxEntries || signal?.aborted) scan.truncated = true;
    return scan.truncated;
  };

  async function visit(folder: string, depth: number): Promise<void> {
    visits++;
    if (mustStop()) return;
    const entries = await readdir(folder, { withFileTypes: true }).catch((failure) => {
      // The chosen folder itself must be readable, or an empty answer would pass for "no
      // projects".
      if (depth === 0) throw failure;
      return []; // one folder that cannot be read does not hide the others
    });
    const names = entries.map(({ name }) => name);
    const found = { sourcePath: folder, name: basename(folder) };
    if (isVantoraProject(names)) {
      // A project ends the descent, so projects nested inside it are not found. What the manifest
      // says comes last and wins over the folder's name.
      scan.projects.push({ ...found, ...(await readProjectManifest(folder, names)) });
    } else if (remotion && (await isRemotionProject(folder, names))) scan.remotion.push(found);
    else if (depth < maxDepth) {
      // Sorted so that the same folders give the same order each time; names such as `Film 2` are
      // handed out by it. With a depth of 6, folders six levels down are still read, but none
      // below them.
      for (const entry of entries.sort((a, b) => (a.name < b.name ? -1 : 1))) {
        const next = await enter(folder, entry);
        if (next) await visit(next, depth + 1);
        if (scan.truncated) return;
      }
    }
  }

  async function enter(folder: string, entry: Dirent): Promise<string | undefined> {
    const { name } = entry;
    if (prunedName(name)) return undefined;
    // A link to a folder is no directory to `Dirent`, hence the second test; whether it really
    // leads to a folder is settled by `stat` below.
    if (!entry.isDirectory() && !(links && entry.isSymbolicLink())) return undefined;
    const next = join(folder, name);
    if (guardedPackage(name) || next === join(homedir(), 'Library')) {
      scan.passedOver.push(name);
      return undefined;
    }
    const truePath = await realpath(next).catch(() => undefined);
    // A link may name the whole disk.
    const leadsUp = truePath !== undefined && isWithin(truePath, root);
    // Also drops broken links and folders already reached by another way. With `/a/b` chosen, a
    // link to `/a` is refused, because it contains the chosen folder.
    if (!truePath || leadsUp || seen.has(truePath) || !(await stat(truePath)).isDirectory()) return undefined;
    seen.add(truePath);
    // The path as walked, which may run through a link; the real one serves only for the checks.
    return next;
  }

  await visit(root, 0);
  scan.passedOver.sort();
  return scan;
}

/** A Remotion project names the library, and registers a root in one of its entry files. */
export async function isRemotionProject(folder: string, names: readonly string[]): Promise<boolean> {
  if (!names.includes('package.json') || !names.includes('src')) return false;
  try {
    const parsed: unknown = JSON.parse(await readPlain(join(folder, 'package.json')));
    if (!isRecord(parsed)) return false;
    // Spreading an absent list adds nothing, so a package with just one of the two is fine.
    const needs = Object.keys({ ...(parsed.dependencies as object), ...(parsed.devDependencies as object) });
    if (!needs.some((name) => name === 'remotion' || name.startsWith('@remotion/'))) return false;
    for (const name of await namesIn(join(folder, 'src'))) {
      if (!/^(index|root|entry)\.[jt]sx?$/i.test(name)) continue;
      // Needs the opening bracket of a call: an import of `registerRoot` alone does not count.
      if (/\bregisterRoot\s*\(/.test(await readPlain(join(folder, 'src', name)))) return true;
    }
  } catch {
    // unreadable: not known to be one
  }
  return false;
}
