/*
 * Offers a project's sync as one object of view and actions to code outside the sync panel. The
 * view is worked out from the stored status, and the actions go through the same store, so a
 * change made here shows wherever that store is read. Outside React the current state is read on
 * call, while the hook passes in subscribed values.
 */
import type { ProjectSync } from '@vantora/studio-contracts/sync/projectSync.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useMemo } from 'react';
import { setProject } from '../frame/project/projectSession.ts';
import { openCompare } from './compare/compareStore.ts';
import { syncNow } from './syncNow.ts';
import { openSyncPanel } from './syncPanelStore.ts';
import { syncTrouble } from './panel/syncFailureWords.ts';
import { actOnSync, changeSync, syncOf, useSync } from './syncStore.ts';
import { syncViewOf } from './syncView.ts';
import { meNow, useMe } from './versionSender.ts';

/** A project's sync for whoever stands outside its own panel; null where there is none. */
export function projectSync(project: Folder, me = meNow(), known = syncOf(project)): ProjectSync | null {
  const { choice, combining, status } = known;
  const view = status && syncViewOf(status, me);
  if (!view) return null;
  return {
    view: combining?.at === 'working' ? { at: 'working' } : view,
    choice,
    // With this flag a conflict comes back as an answer, and the panel stays shut.
    send: () => syncNow(project, { reportsConflict: true }),
    get: () => get(project),
    ...(status.at === 'both-changed' && { compare: () => openCompare(project, status) }),
    details: () => openSyncPanel(project),
    workspaceName,
    forgetChoice: () => changeSync(project, { choice: null }),
    openCopy: () => openCopy(project),
  };
}

/** The same, drawn anew with each of its changes. */
export function useProjectSync(project: Folder): ProjectSync | null {
  const me = useMe();
  // The whole state is picked, so any change to it makes a new object.
  const known = useSync(project, (sync) => sync);
  return useMemo(() => projectSync(project, me, known), [project, me, known]);
}

/**
 * A status that means trouble is thrown as a refusal in words. An undefined status means that
 * `actOnSync` found the sync held and ran nothing.
 */
async function get(project: Folder) {
  const status = await actOnSync(project, () => desktop.sync.get(project));
  const trouble = status && syncTrouble(status);
  if (trouble) throw new Refusal(trouble);
  // Something else is under way, or sync is off: its panel tells.
  if (!status || status.at === 'off') openSyncPanel(project);
}

const workspaceName = async () => (await desktop.sync.workspaces()).find(({ signedIn }) => signedIn)?.name;

async function openCopy(project: Folder) {
  const { choice } = syncOf(project);
  if (choice?.keep !== 'copy') throw new Refusal("The copy isn't on this computer any more.");
  setProject(await desktop.projects.open(choice.copyPath));
  // Cleared only after the copy has opened: if opening fails, the choice stays and can be tried
  // again.
  changeSync(project, { choice: null });
}
