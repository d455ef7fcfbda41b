/*
 * Keeps the versions of each watched project in one store and offers the calls that add and switch
 * them. The first component to use a project starts a read, and the first watcher overall also
 * subscribes to the desktop's events; the last to leave undoes both. Events then refresh the
 * store, and the components redraw from it.
 */
import type { PodcastVersions } from '@vantora/studio-contracts/podcast/versions.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import { useFlag } from '../../frame/flags.ts';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

/**
 * Undefined means not read or no longer watched, null is an answer from the desktop; `useVersions`
 * returns null for both.
 */
const useAll = create<Record<Folder, PodcastVersions | null | undefined>>(() => ({}));

/** How many parts of the page show a project's versions. While any does, the page hears of changes. */
const watched = new Map<Folder, number>();
/**
 * Functions that end the subscriptions. An empty list also serves as the sign that nobody is
 * listening.
 */
let deaf: (() => void)[] = [];

async function readVersions(project: Folder): Promise<void> {
  const view = await desktop.podcast.versions(project).catch((failure: unknown) => {
    console.warn('[podcast] versions not read:', failure);
    return undefined;
  });
  // Checked after the wait, since the last watcher may have left meanwhile. A failed read leaves
  // the known view in place.
  if (view !== undefined && watched.has(project)) useAll.setState({ [project]: view });
}

function listen() {
  deaf = [
    desktop.podcast.onVersionsChanged(({ projectPath, view }) => {
      if (watched.has(projectPath)) useAll.setState({ [projectPath]: view });
      // The other versions of the same edit share its tree.
      for (const [project, known] of Object.entries(useAll.getState()))
        if (project !== projectPath && known?.root === view.root) void readVersions(project);
    }),
    desktop.podcast.onChanged(({ projectPath }) => {
      // Only the path is used from this event, so the view has to be read again.
      if (watched.has(projectPath)) void readVersions(projectPath);
    }),
  ];
}

/** Answers the stop. */
function watchVersions(project: Folder): () => void {
  const count = watched.get(project) ?? 0;
  watched.set(project, count + 1);
  // Listening starts before the read, so a change during the read is still heard.
  if (deaf.length === 0) listen();
  if (count === 0) void readVersions(project);
  return () => {
    // Counted anew at the stop, because others may have come or gone: of two watchers, the first
    // to leave only lowers the count to 1.
    const left = watched.get(project)! - 1;
    if (left > 0) return void watched.set(project, left);
    watched.delete(project);
    useAll.setState({ [project]: undefined });
    if (watched.size > 0) return;
    for (const stop of deaf) stop();
    deaf = [];
  };
}

/** The versions of a project's edit; null where there are none. */
export function useVersions(project: Folder): PodcastVersions | null {
  // Both flags are read before they are combined; `&&` between the calls would skip a hook.
  const hasVersions = useFlag('desktop-workflow-versions');
  const hasPieces = useFlag('desktop-workflow-pieces');
  const isOn = hasVersions && hasPieces;
  useEffect(() => (isOn ? watchVersions(project) : undefined), [project, isOn]);
  return useAll((all) => all[project]) ?? null;
}

/**
 * No path means there is nowhere to go, and true lets the act count as done.
 */
const goTo = (path: Folder | null) => (path === null ? true : navigateTo({ kind: 'project', path }));

/** Answers the new version, which is opened unless it shall wait. */
export async function newNamedVersion(
  project: Folder,
  name: string,
  { open = true, prepare }: { open?: boolean; prepare?: string } = {},
): Promise<{ path: Folder; id: string }> {
  const made = await desktop.podcast.newVersion(project, [], {
    name,
    ...(prepare !== undefined && { prepare }),
    ...(!open && { background: true }),
  });
  // Thrown here, so that the caller's act catches it; `switchVersion` instead returns the refused
  // answer, which `useAct` recognises by `ok: false`.
  if (!made.ok) throw new Refusal(made.error);
  if (!made.path) throw new Refusal('The new version has no folder.');
  // A version made in the background opens nothing, so the list of the current project is read
  // again.
  await (open ? goTo(made.path) : readVersions(project));
  return made;
}

export async function switchVersion(project: Folder, versionId: string) {
  const answer = await desktop.podcast.switchVersion(project, versionId);
  return answer.ok ? goTo(answer.path) : answer;
}
