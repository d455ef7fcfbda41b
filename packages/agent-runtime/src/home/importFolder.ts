import type { ImportResult } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { realPathKey } from '@vantora/system/paths/pathKey.ts';
import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';

import { notProjectError } from '../projects/notAProject.ts';
import { freeName, takenBy } from '../projects/projectNames.ts';
import { type SourceScan, scanProjectSource } from '../projects/scanSource.ts';
import { isWithin, unreadable } from '../projects/unreadable.ts';
import type { Recents } from './recents.ts';

/** Adds projects to the list that lie anywhere on this computer. They stay where they are. */
export function createImports(recents: Recents, projectsRoot: () => string) {
  /** What this run has added, by import: only that can be taken back. */
  const added = new Map<string, string>();

  async function importScan(scan: SourceScan, only?: readonly string[]): Promise<ImportResult> {
    const result: ImportResult = {
      imported: [],
      skipped: [],
      truncated: scan.truncated,
      passedOver: scan.passedOver,
      media: null,
    };
    const chosen = only && new Set(only.map(realPathKey));
    await recents.change((list) => {
      const known = new Map(list.map((record) => [realPathKey(record.path), record]));
      const names = list.map(({ name }) => name);
      const fresh = scan.projects.flatMap((project) => {
        const { sourcePath, name } = project;
        if (chosen && !chosen.has(realPathKey(sourcePath))) return [];
        const record = known.get(realPathKey(sourcePath));
        if (record) {
          result.skipped.push({ sourcePath, name, reason: 'This project is already in Home.', path: record.path });
          return [];
        }
        if (!project.valid) {
          result.skipped.push({ sourcePath, name, reason: project.reason });
          return [];
        }
        const openedAt = new Date().toISOString();
        const importId = randomUUID();
        const shown = freeName(name, takenBy(names));
        names.push(shown);
        added.set(importId, sourcePath);
        result.imported.push({ path: sourcePath, name: shown, openedAt, importedFrom: sourcePath, importId });
        const isOwn = isWithin(projectsRoot(), sourcePath);
        return [{ path: sourcePath, name: shown, openedAt, ...(!isOwn && { importedFrom: sourcePath }) }];
      });
      return fresh.length ? [...fresh, ...list] : list;
    });
    return result;
  }

  return {
    async importFolder(folder: string, only?: readonly string[]): Promise<ImportResult> {
      const scan = await scanProjectSource(folder).catch((failure: unknown) => {
        if (codeOf(failure) !== 'ENOENT') throw unreadable(folder, failure);
        const sentence = `The folder "${basename(folder)}" is no longer there. It was moved, renamed or deleted; choose it again.`;
        throw new Refusal(sentence, { cause: failure });
      });
      if (!scan.projects.length) throw await notProjectError(scan.sourcePath);
      return importScan(scan, only);
    },

    /** Takes imports of this run off the list again; their folders stay. */
    async undoImport(importIds: readonly string[]): Promise<{ removed: string[]; stayed: number }> {
      const removed = importIds.flatMap((id) => added.get(id) ?? []);
      await recents.change((list) => list.filter(({ path }) => !removed.includes(path)));
      for (const id of importIds) added.delete(id);
      return { removed, stayed: importIds.length - removed.length };
    },
  };
}
