import type {
  MadePiece,
  PieceChange,
  PodcastVersions,
  VersionTree,
} from '@vantora/studio-contracts/podcast/versions.ts';
import {
  addVersion,
  applyPieceChange,
  filePiece,
  freeVersionName,
  treeOfPieces,
  unfilePiece,
  versionPath,
  versionsThrough,
} from '@vantora/studio-contracts/podcast/versionTree.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { basename, join } from 'node:path';
import { joinsFolder, records, sharedFolders } from '../projectPaths.ts';
import { createVersionFinder, type FoundVersions } from './findVersions.ts';
import { forgetVersion, noteVersionFolder } from './versionMoves.ts';
import { fillVersion } from './fillVersion.ts';
import { rebuildSeconds } from './rebuildTimes.ts';
import { addPieces, asNode, checkPiece, piecesInEffect, readPieces } from './recordedPieces.ts';
import { readVersionMark, writeVersionMark, writeVersions } from './versionsFile.ts';

export interface VersionsParts {
  /** Folders that hold projects of the person's. */
  places: () => readonly Folder[];
  /** Makes a project of the person's like this one, beside it. These folders are never changed in place. */
  copyProject: (project: Folder, name: string, shares: readonly ProjectPath[]) => Promise<Folder>;
  /** As the person knows it. */
  nameOf: (project: Folder) => Promise<string>;
  rename: (project: Folder, name: string) => Promise<unknown>;
  trash: (project: Folder) => Promise<unknown>;
  /** Takes back what was just made. */
  discard: (project: Folder) => Promise<unknown>;
  /** An agent or a step of the podcast works there. `toLeave`: what goes on by itself does not count. */
  isBusy: (project: Folder, options?: { toLeave?: boolean }) => boolean;
  /** Steps of the project's history, and which of them are undone. */
  stepsOf: (project: Folder) => Promise<readonly { id: string; undone?: boolean }[]>;
  /** Writes what nobody takes back: it is no step, and none of another program's. */
  besideHistory: (project: Folder, paths: ProjectPath[], write: () => Promise<void>) => Promise<unknown>;
  episodeSeconds: (project: Folder) => Promise<Seconds | null>;
  onChanged: (project: Folder, view: PodcastVersions) => void;
  trashName: string;
  /** The names of all formats; each keeps its files in a folder of that name. */
  formats: () => Promise<string[]>;
}

const none = () => new Refusal('This project has no versions.');
const gone = () => new Refusal('That version is gone.');
/** A move to another drive takes longer, and its project is held meanwhile. */
const moveMs = 5000;
const notNow = 'Something is being made in this version. Wait for it, or stop it, then make a new version.';

const versionName = (typed: unknown): string =>
  typeof typed === 'string' ? typed.replace(/\s+/g, ' ').trim().slice(0, 80) : '';

/** Several edits of one recording. Each is a project of its own; Main's folder has the list of them. */
export function createProjectVersions(parts: VersionsParts) {
  const { folderOf, find } = createVersionFinder(parts.places);

  /** Folders that move just now: their versions know the new names a moment after. */
  const moving = new Set<Promise<void>>();
  const settled = () => answerWithin(Promise.all(moving), moveMs);

  async function findOr(project: Folder): Promise<FoundVersions> {
    await settled();
    const found = await find(project);
    if (!found) throw none();
    return found;
  }

  async function viewOf({ root, versionId, file }: FoundVersions): Promise<PodcastVersions> {
    const { tree, pending } = file;
    const facts = await Promise.all(
      tree.versions.map(async ({ id }) => {
        const folder = await folderOf({ root, file }, id);
        const [seconds, mark] = folder
          ? await Promise.all([parts.episodeSeconds(folder), readVersionMark(folder)])
          : [null, undefined];
        const owed = versionPath(tree, id).filter((node) => pending[id]?.includes(node.id));
        const took = rebuildSeconds(
          owed.map(({ piece }) => piece),
          seconds ?? 0,
        );
        return { id, folder, seconds, clip: mark?.clip?.id, owed: owed.length, took };
      }),
    );
    const by = <Value>(valueOf: (fact: (typeof facts)[number]) => Value | undefined) =>
      Object.fromEntries(
        facts.flatMap((fact) =>
          [valueOf(fact)].filter((value) => value !== undefined).map((value) => [fact.id, value]),
        ),
      ) as Record<string, Value>;
    return {
      root,
      tree: { ...tree, active: versionId },
      folders: by(({ folder }) => folder),
      pending,
      rebuild: by(({ owed, took }) => ({ ready: !owed, rebuildSeconds: took })),
      seconds: by(({ seconds }) => seconds),
      lines: by(({ folder, owed, took }) => {
        if (!folder) return 'Its folder is not here';
        return owed ? `${owed} ${owed === 1 ? 'piece' : 'pieces'} to make, about ${took} s` : undefined;
      }),
      clips: by(({ clip }) => clip),
    };
  }

  async function tell(project: Folder, showing?: string): Promise<void> {
    const found = await find(project);
    if (found) parts.onChanged(project, await viewOf({ ...found, ...(showing && { versionId: showing }) }));
  }

  /** Reads again under the lock: another page may have been faster. */
  async function change<Result>(
    project: Folder,
    how: (found: FoundVersions) => Promise<[Partial<FoundVersions['file']>, Result]>,
  ): Promise<Result> {
    const { root } = await findOr(project);
    return withFileLock(join(root, records.versions), async () => {
      const found = await findOr(project);
      const [changed, result] = await how(found);
      await writeVersions(found.root, { ...found.file, ...changed });
      return result;
    });
  }

  async function seedTree(project: Folder, seed: readonly unknown[]): Promise<VersionTree> {
    const pieces = seed.length ? seed.map(checkPiece) : await inEffect(project);
    return treeOfPieces(pieces.map(asNode));
  }

  async function inEffect(project: Folder): Promise<MadePiece[]> {
    const all = await readPieces(project);
    const steps = all.length ? await parts.stepsOf(project) : [];
    return piecesInEffect(all, new Set(steps.filter(({ undone }) => undone).map(({ id }) => id)));
  }

  interface NewVersion {
    name?: string | undefined;
    /** The format that it is made for: what other formats have left is taken out of it. */
    prepare?: string | undefined;
    /** The page stays in the version that it shows. */
    background?: boolean | undefined;
    /** Parts the new version from the old one; answers what must be made again in it. */
    fork?: (tree: VersionTree, id: string) => { tree: VersionTree; owed: string[] };
  }

  /** The folder is copied before anything is written down, so that a failure leaves the versions as they were. */
  async function make(
    project: Folder,
    seed: readonly unknown[],
    { name: typed, prepare, background, fork }: NewVersion,
  ) {
    const name = versionName(typed);
    if (parts.isBusy(project)) throw new Refusal(notNow);
    const found = await find(project);
    const root = found?.root ?? project;
    const before = found?.file.tree ?? (await seedTree(project, seed));
    const wanted = addVersion(before, found?.versionId ?? 'v1', name).tree.versions.at(-1)!.name;
    const path = await parts.copyProject(project, `${await parts.nameOf(root)} (${wanted})`, [
      ...sharedFolders,
      joinsFolder,
    ]);
    try {
      await fillVersion(project, path, prepare, parts.formats);
      const made = await withFileLock(join(root, records.versions), async () => {
        const now = await find(project);
        if (found && !now) throw none(); // thrown away or moved meanwhile
        const [tree, family] = [now?.file.tree ?? before, now?.file.family ?? randomUUID()];
        const from = now?.versionId ?? tree.versions[0]!.id;
        const added = addVersion(tree, from, name);
        const forked = fork?.(added.tree, added.id) ?? { tree: added.tree, owed: [] };
        const pending = now?.file.pending ?? {};
        const mark = { root: basename(root), family, version: added.id };
        await writeVersionMark(path, { ...mark, ...(prepare && { format: prepare }) });
        await writeVersions(root, {
          family,
          tree: background ? { ...forked.tree, active: from } : forked.tree,
          folders: { ...(now?.file.folders ?? { [from]: basename(root) }), [added.id]: basename(path) },
          pending: { ...pending, [added.id]: [...(pending[from] ?? []), ...forked.owed] },
        });
        return { path, id: added.id, name: added.tree.versions.at(-1)!.name };
      });
      await tell(project, background ? undefined : made.id);
      return made;
    } catch (failure) {
      await parts.discard(path).catch((left: unknown) => noteError(left, 'newVersion'));
      throw failure;
    }
  }

  return {
    make,
    tell: (project: Folder) => tell(project),

    /** Takes back a version that was just made. */
    async discard(project: Folder, versionId: string): Promise<void> {
      const found = await findOr(project);
      const folder = await folderOf(found, versionId);
      if (folder) await parts.discard(folder);
      await forgetVersion(found.root, versionId);
      await tell(project);
    },

    /** Nothing for a project with no versions and no pieces of which some could be made. */
    async view(project: Folder): Promise<PodcastVersions | null> {
      await settled();
      const found = await find(project);
      if (found) return viewOf(found);
      const tree = await seedTree(project, []);
      if (!tree.nodes.length) return null;
      const folders = { v1: project };
      return { root: project, tree, folders, pending: {}, rebuild: {}, seconds: {}, implicit: true };
    },

    /** Answers the folder to open; nothing for the version that is open already. */
    async switchTo(project: Folder, versionId: string): Promise<Folder | null> {
      const found = await findOr(project);
      if (!found.file.tree.versions.some(({ id }) => id === versionId)) throw gone();
      if (versionId === found.versionId) return null;
      if (parts.isBusy(project, { toLeave: true })) {
        throw new Refusal('Something is being made in this version. Wait for it, or stop it, then switch.');
      }
      const folder = await folderOf(found, versionId);
      if (!folder) {
        throw new Refusal(
          "That version's folder is not here. Plug in its drive, or put the folder back beside Main's.",
        );
      }
      await change(project, async ({ file: { tree } }) => [{ tree: { ...tree, active: versionId } }, undefined]);
      await tell(project, versionId);
      return folder;
    },

    async rename(project: Folder, versionId: string, typed: unknown): Promise<void> {
      const wanted = versionName(typed);
      if (!wanted) throw new Refusal('Give the version a name.');
      const renamed = await change(project, async (found) => {
        const { tree } = found.file;
        const old = tree.versions.find(({ id }) => id === versionId);
        if (!old) throw gone();
        const name = freeVersionName(tree, wanted, versionId);
        const versions = tree.versions.map((version) => (version.id === versionId ? { ...version, name } : version));
        return [{ tree: { ...tree, versions } }, { found, old: old.name, name }];
      });
      await tell(project);
      await nameProject(renamed, versionId).catch((failure: unknown) => noteError(failure, 'renameVersion'));
    },

    async remove(project: Folder, versionId: string): Promise<void> {
      const found = await findOr(project);
      const { versions } = found.file.tree;
      const folder = await folderOf(found, versionId);
      if (!versions.some(({ id }) => id === versionId) || !found.file.folders[versionId]) throw gone();
      if (versions[0]!.id === versionId) throw new Refusal("Main can't be removed.");
      if (found.versionId === versionId) throw new Refusal('Switch to another version, then remove this one.');
      if (folder && parts.isBusy(folder)) {
        throw new Refusal("Finish or stop what's running in that version, then remove it.");
      }
      if (folder) {
        await parts.trash(folder).catch((cause: unknown) => {
          throw new Refusal(`That version's folder couldn't be moved to ${parts.trashName}.`, { cause });
        });
      }
      await forgetVersion(found.root, versionId);
      await tell(project);
    },

    /** Answers the folder of the new version, where the change was to make one. */
    async changePiece(project: Folder, asked: PieceChange): Promise<Folder | null> {
      const { nodeId, label, scope, settings } = (asked ?? {}) as Partial<PieceChange>;
      if (typeof nodeId !== 'string' || typeof label !== 'string' || typeof settings !== 'object' || !settings)
        throw new Refusal('A change names a piece, its settings and a label.');
      const { file, versionId } = await findOr(project);
      applyPieceChange(file.tree, versionId, asked); // refuses what cannot be
      if (scope === 'new') {
        const fork = (tree: VersionTree, id: string) => {
          const at = versionPath(tree, id).findIndex((node) => node.id === nodeId);
          const changed = applyPieceChange(tree, id, { ...asked, scope: 'only' });
          return {
            tree: changed.tree,
            owed: versionPath(changed.tree, id)
              .slice(at)
              .map((node) => node.id),
          };
        };
        return (await make(project, [], { fork })).path;
      }
      await change(project, async (found) => {
        const changed = applyPieceChange(found.file.tree, found.versionId, asked);
        const pending = { ...found.file.pending };
        pending[found.versionId] = [...(pending[found.versionId] ?? []), ...changed.carried];
        // Whoever asked makes the piece in this version; the others have it on paper only.
        const others = versionsThrough(changed.tree, nodeId).filter((id) => id !== found.versionId);
        for (const id of scope === 'all' ? others : []) {
          const path = versionPath(changed.tree, id).map((node) => node.id);
          pending[id] = [...new Set([...(pending[id] ?? []), ...path.slice(path.indexOf(nodeId))])];
        }
        return [{ tree: changed.tree, pending }, undefined];
      });
      await tell(project);
      return null;
    },

    /** One step of the history made these pieces, as an episode makes several. */
    async recordPieces(project: Folder, given: readonly unknown[], entryId: unknown): Promise<void> {
      const pieces = given.map(checkPiece);
      const isStep = typeof entryId === 'string' && (await parts.stepsOf(project)).some(({ id }) => id === entryId);
      if (!isStep) throw new Refusal("That step is not in this project's history.");
      await parts.besideHistory(project, [records.pieces], () => addPieces(project, pieces, entryId));
      if (!(await find(project))) return;
      await change(project, async ({ file, versionId }) => {
        let { tree } = file;
        const owed = new Set(file.pending[versionId]);
        for (const piece of pieces) {
          const filed = filePiece(tree, versionId, asNode(piece));
          for (const id of filed.carried) owed.add(id);
          owed.delete(filed.nodeId);
          tree = filed.tree;
        }
        return [{ tree, pending: { ...file.pending, [versionId]: [...owed] } }, undefined];
      });
      await tell(project);
    },

    /** A piece that this version lacked is made. */
    async carried(project: Folder, nodeId: string): Promise<void> {
      await change(project, async ({ file: { pending }, versionId }) => {
        const left = (pending[versionId] ?? []).filter((id) => id !== nodeId);
        return [{ pending: { ...pending, [versionId]: left } }, undefined];
      });
      await tell(project);
    },

    async unfile(project: Folder, nodeId: string): Promise<void> {
      await change(project, async ({ file, versionId }) => [
        { tree: unfilePiece(file.tree, versionId, nodeId) },
        undefined,
      ]);
      await tell(project);
    },

    /** For the moves of project folders: versions go on knowing each other, and one that is thrown away is gone. */
    async leave(from: Folder) {
      const found = await find(from);
      if (!found) return () => undefined;
      let done = () => {};
      const move = new Promise<void>((settle) => (done = settle));
      moving.add(move);
      return async (at: Folder | undefined) => {
        try {
          if (at !== undefined && at !== from) {
            await noteVersionFolder(found.root === from ? at : found.root, found.versionId, at);
          } else if (at === undefined && found.root !== from) await forgetVersion(found.root, found.versionId);
        } finally {
          moving.delete(move);
          done();
        }
        await tell(found.root === from ? (at ?? from) : found.root);
      };
    },
  };

  async function nameProject(
    { found, old, name }: { found: FoundVersions; old: string; name: string },
    versionId: string,
  ): Promise<void> {
    const folder = await folderOf(found, versionId);
    if (!folder || folder === found.root) return;
    const main = await parts.nameOf(found.root);
    // A name that the person has given the project stays.
    if ((await parts.nameOf(folder)) === `${main} (${old})`) await parts.rename(folder, `${main} (${name})`);
  }
}
