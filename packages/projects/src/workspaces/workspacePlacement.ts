import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { dirname } from 'node:path';

import type { ProjectMover } from '../moving/projectMover.ts';
import type { RecentRecord, Recents } from '../list/recents.ts';
import type { FolderMove } from '../moving/moveNotes.ts';
import { type Placement, type Workspace, choosePlacement } from './choosePlacement.ts';
import {
  type WorkspaceFolder,
  ensureWorkspaceFolder,
  findWorkspaceFolder,
  workspaceFoldersIn,
} from './workspaceFolders.ts';

/** The signed-in account, as far as folders go. One is made for each sign-in and each change of workspace. */
export interface WorkspaceSession {
  /** False once the flag is off or another session has begun: what has not moved by then stays. */
  foldersOn: () => boolean;
  dev: boolean;
  /** Null while the service cannot be reached. */
  spaces: (fresh?: boolean) => Promise<Workspace[] | null>;
  placement: () => Placement;
  keepPlacement: (placement: Placement & { lost: boolean }) => Promise<void>;
  /** By project folder: the workspace that owns its copy in the cloud. */
  owners: () => Promise<ReadonlyMap<string, string>>;
}

export interface PlacementParts {
  recents: Pick<Recents, 'read'>;
  mover: Pick<ProjectMover, 'moveInto'>;
  projectsRoot: () => string;
  /** Nothing while nobody is signed in. */
  session: () => WorkspaceSession | undefined;
}

export type ProjectPlace = { kind: 'outside' } | { kind: 'inTeam'; name: string } | null;

const noteFile = '.vantora/workspace.json';

/** Whose a project is, also when it is moved by hand. */
export const noteWorkspace = (project: string, id: string): Promise<unknown> =>
  writeJsonInside(project, noteFile, { id });

/** Each workspace has a folder beside the projects folder, and its projects lie there. Without an account none does. */
export function createWorkspacePlacement({ recents, mover, projectsRoot, session }: PlacementParts) {
  let known: WorkspaceFolder[] = [];
  const parent = () => dirname(projectsRoot());
  const gate = () => [session()].find((now) => now?.foldersOn());
  const folders = async () => (known = await answerFrom('projects folder', () => workspaceFoldersIn(parent())));

  async function ensure(now: WorkspaceSession, { space_id: id, name: label }: Workspace) {
    const path = await ensureWorkspaceFolder(parent(), { id, label, dev: now.dev }, now.foldersOn);
    await folders();
    return path;
  }

  async function currentSpace(now: WorkspaceSession) {
    const placement = choosePlacement(await now.spaces(), now.placement());
    await now.keepPlacement(placement).catch((failure: unknown) => noteError(failure, 'placement'));
    return placement.space;
  }

  async function moveTo(now: WorkspaceSession, project: string, id: string, folder: string): Promise<FolderMove> {
    const check = () => {
      if (!now.foldersOn()) throw new Refusal('The workspace has changed.');
    };
    const { to } = await mover.moveInto(project, folder, { keepName: true, check });
    // It lies in its folder by now, and that says the same.
    await noteWorkspace(to, id).catch((failure: unknown) => noteError(failure, 'placement'));
    return { from: project, to };
  }

  /** A shared copy carries the note and the owner of its original. */
  async function homeOf({ path, sharedCopy }: RecentRecord, owners: ReadonlyMap<string, string>) {
    if (sharedCopy) return undefined;
    const [owner, noted] = [owners.get(path), await notedWorkspace(path)];
    if (owner && noted && owner !== noted) throw new Refusal("The project's workspace note names another workspace.");
    return owner ?? noted;
  }

  async function placeOf(project: string): Promise<ProjectPlace> {
    const now = gate();
    if (!now || dirname(project) === projectsRoot()) return null;
    const folder = (await folders()).find(({ path, dev }) => path === dirname(project) && dev === now.dev);
    const space = folder && (await now.spaces())?.find(({ space_id }) => space_id === folder.id);
    if (!space) return { kind: 'outside' };
    return space.kind === 'personal' ? null : { kind: 'inTeam', name: space.name };
  }

  /** The team that owns a project, or else the one that the person works in, while the project lies in no team's folder. */
  async function teamFor(project: string): Promise<Workspace | undefined> {
    const now = gate();
    if (!now || (await placeOf(project))?.kind === 'inTeam') return undefined;
    const owner = (await now.owners()).get(project);
    const space = owner ? (await now.spaces())?.find(({ space_id }) => space_id === owner) : await currentSpace(now);
    return space && space.kind !== 'personal' && space.can_create_review ? space : undefined;
  }

  /** The workspace whose folder a project lies in. */
  async function workspaceOf(project: string): Promise<{ id: string; name: string } | undefined> {
    const now = gate();
    const folder = now && (await folders()).find(({ path, dev }) => path === dirname(project) && dev === now.dev);
    const space = folder && (await now.spaces())?.find(({ space_id }) => space_id === folder.id);
    return space && { id: space.space_id, name: space.name };
  }

  return {
    placeOf,
    workspaceOf,
    /** As last seen. */
    knownFolders: () => known.map(({ path }) => path),

    /** Where a new project goes, and what marks it as that workspace's. `owner`: the workspace that has it already. */
    async forNewProject(
      owner?: string,
    ): Promise<{ folder: string; workspace: string; mark: (project: string) => Promise<unknown> } | undefined> {
      const now = gate();
      if (!now) return undefined;
      const space =
        owner === undefined
          ? await currentSpace(now)
          : (await now.spaces())?.find(({ space_id }) => space_id === owner);
      const folder = space && (await ensure(now, space));
      if (!folder) return undefined;
      const { space_id: workspace } = space;
      return { folder, workspace, mark: (project) => noteWorkspace(project, workspace) };
    },

    /** Puts the projects that belong to a workspace into its folder. `keep` names those that must not move now. */
    async migrate(keep: (project: string) => boolean): Promise<FolderMove[]> {
      const now = gate();
      if (!now) return [];
      const [spaces, owners, all] = await Promise.all([now.spaces(), now.owners(), folders()]);
      const roots = [projectsRoot(), ...all.filter(({ dev }) => dev === now.dev).map(({ path }) => path)];
      const moved: FolderMove[] = [];
      for (const record of await recents.read()) {
        const { path, folderFollows } = record;
        if (!roots.includes(dirname(path)) || folderFollows || keep(path) || !now.foldersOn()) continue;
        try {
          const id = await homeOf(record, owners);
          const space = spaces?.find(({ space_id }) => space_id === id);
          // Offline nobody knows the workspace's name: only a folder that is there already will do.
          const folder = space
            ? await ensure(now, space)
            : id && !spaces && (await findWorkspaceFolder(parent(), id, now.dev));
          if (folder && folder !== dirname(path)) moved.push(await moveTo(now, path, id!, folder));
        } catch (failure) {
          noteError(failure, 'placement');
        }
      }
      return moved;
    },

    async teamMoveOffer(project: string): Promise<{ workspaceId: string; name: string } | null> {
      const team = await teamFor(project);
      return team ? { workspaceId: team.space_id, name: team.name } : null;
    },

    /** Only into the team that was offered. */
    async moveToTeam(project: string, workspaceId: string): Promise<void> {
      const [now, team] = [gate(), await teamFor(project)];
      const folder = now && team?.space_id === workspaceId && (await ensure(now, team));
      if (!folder) throw new Refusal('This project cannot move to that workspace.');
      await moveTo(now, project, workspaceId, folder);
    },

    /** How many projects lie in the folders of the account's other workspaces. */
    async otherWorkspaces(): Promise<{ spaceId: string; name: string; count: number }[]> {
      const now = gate();
      if (!now) return [];
      const [spaces, current, all, records] = await Promise.all([
        now.spaces(),
        currentSpace(now),
        folders(),
        recents.read(),
      ]);
      return (spaces ?? [])
        .filter(({ space_id }) => space_id !== current?.space_id)
        .map(({ space_id: spaceId, name }) => {
          const own = all.filter(({ id, dev }) => id === spaceId && dev === now.dev).map(({ path }) => path);
          return { spaceId, name, count: records.filter(({ path }) => own.includes(dirname(path))).length };
        })
        .filter(({ count }) => count > 0);
    },

    async list(fresh: boolean): Promise<{ id: string; name: string; current: boolean }[] | null> {
      const now = gate();
      const spaces = now && (await now.spaces(fresh));
      if (!spaces) return null;
      const current = await currentSpace(now);
      return spaces.map(({ space_id: id, name }) => ({ id, name, current: id === current?.space_id }));
    },
  };
}

async function notedWorkspace(project: string): Promise<string | undefined> {
  try {
    const { id } = JSON.parse(String(await readInside(project, noteFile))) as { id?: unknown };
    return typeof id === 'string' ? id : undefined;
  } catch {
    return undefined;
  }
}
