/*
 * Keeps renames of projects undoable in memory, one record for each project under its path key. A
 * record holds two stacks of names, and the history position, folder identity and current name it
 * is valid for; validRecord drops it once one of these no longer matches. renameWithUndo puts the
 * old name on the undo stack, and step moves names between the stacks. When a project's folder
 * moves, `moved` has to be called so that the record follows to the new key.
 */
import type { StepAnswer } from '@vantora/studio-contracts/history/historyStep.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { identityOf } from './historyFolder.ts';

type Direction = 'undo' | 'redo';

interface Renames extends Record<Direction, string[]> {
  /** Where the history stood. As soon as it moves on, undo is the history's again. */
  at: string;
  ino: number | undefined;
  /** The name that the last of these renames has left. */
  name: string;
}

export interface RenameStepParts {
  nameOf: (project: Folder) => Promise<string | undefined>;
  rename: (project: Folder, name: string) => Promise<void>;
  positionOf: (project: Folder) => Promise<string>;
  isBusy: (project: Folder) => boolean;
  onChanged: (project: Folder) => void;
}

const words = { undo: 'name it back', redo: 'rename it again' };

/** A new name is a step too: the first undo after it gives the project its old one. */
export function createRenameSteps({ nameOf, rename, positionOf, isBusy, onChanged }: RenameStepParts) {
  const records = new Map<string, Renames>();

  async function validRecord(project: Folder): Promise<Renames | undefined> {
    const record = records.get(pathKey(project));
    if (!record) return undefined;
    const [at, identity, name] = await Promise.all([positionOf(project), identityOf(project), nameOf(project)]);
    if (record.at === at && record.ino === identity?.ino && record.name === name) return record;
    records.delete(pathKey(project));
    return undefined;
  }

  return {
    async renameWithUndo(project: Folder, typed: string): Promise<void> {
      const [earlier, before, at] = await Promise.all([validRecord(project), nameOf(project), positionOf(project)]);
      const key = pathKey(project);
      // Kept before the rename: the folder may follow at once, and the record goes with it.
      const record = {
        undo: [...(earlier?.undo ?? [])],
        redo: [],
        at,
        ino: (await identityOf(project))?.ino,
        name: '',
      };
      // A failed rename must not cost the undo steps that were valid before it, so the earlier
      // record goes back in place.
      const restore = () => (earlier ? records.set(key, earlier) : records.delete(key));
      // Without a known old name, or with the same name typed again, the rename still runs but
      // leaves no step to undo.
      if (before === undefined || before === typed.trim()) return rename(project, typed);
      records.set(key, Object.assign(record, { undo: [...record.undo, before], name: typed.trim() }));
      await rename(project, typed).catch((failure: unknown) => {
        restore();
        throw failure;
      });
      // The project may report another name than the typed one, and validRecord compares with what
      // is reported; a difference would drop the record at the next look.
      record.name = (await nameOf(project)) ?? record.name;
      onChanged(project);
    },

    async can(project: Folder): Promise<Record<Direction, boolean>> {
      const record = await validRecord(project);
      return { undo: Boolean(record?.undo.length), redo: Boolean(record?.redo.length) };
    },

    /** Nothing where no rename is next. */
    async step(project: Folder, direction: Direction): Promise<StepAnswer | undefined> {
      const record = await validRecord(project);
      const name = record?.[direction].at(-1);
      if (!record || name === undefined) return undefined;
      const cannot = `Can't ${words[direction]}`;
      if (isBusy(project)) return { ok: false, reason: `${cannot} while something is still working in this project.` };
      try {
        await rename(project, name);
      } catch (failure) {
        const { message } = failure as Error;
        return { ok: false, reason: failure instanceof Refusal ? message : `${cannot}: ${message}` };
      }
      record[direction].pop();
      // After renames from A to B to C, undo holds A, B and `name` is C. One undo renames to B,
      // leaves A on undo, puts C on redo and sets `name` to B. This comes after the rename, so a
      // failed step can be tried again.
      record[direction === 'undo' ? 'redo' : 'undo'].push(record.name);
      record.name = name;
      onChanged(project);
      return { ok: true, renamed: project };
    },

    moved(from: Folder, to: Folder | undefined): void {
      const record = records.get(pathKey(from));
      records.delete(pathKey(from));
      if (record && to !== undefined) records.set(pathKey(to), record);
    },
  };
}

export type RenameSteps = ReturnType<typeof createRenameSteps>;
