/*
 * Builds the handlers behind a project's sync panel. Each action that talks to the desktop or the
 * account runs through `told`, which clears the last failure first and writes a new one into the
 * sync store if the action throws. Ordinary sync calls go through `actOnSync`, while cancel and
 * stop run beside them and store the returned status directly. Comparing and sending a combined
 * version are offered only in the states that allow them, so those two handlers may be absent from
 * the result.
 */
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef } from 'react';
import { signInNow } from '../account/signInFor.ts';
import { signOut } from '../account/signOut.ts';
import { readWorkspaces, switchToWorkspace } from '../account/workspaces.ts';
import { useAgentWorks } from '../exports/useAgentWorks.ts';
import { flagOn } from '../frame/flags.ts';
import { failureSentence } from '../frame/reports.ts';
import { openCompare } from './compare/compareStore.ts';
import { sendCombined } from './combine/sendCombined.ts';
import type { SyncActions } from './panel/syncActions.ts';
import { syncNow } from './syncNow.ts';
import { closeSyncPanel, turnSyncPanel } from './syncPanelStore.ts';
import { actOnSync, changeSync, isHeld, useSync } from './syncStore.ts';

/** What the sync panel of a project's header leads to. */
export function useSyncActions(project: Folder, status: SyncStatus): SyncActions {
  // Feeds only the `blocked` sentence below. The handlers do not test it themselves, so whoever
  // shows them has to respect `blocked`.
  const held = useSync(project, isHeld);
  const isCombined = useSync(project, ({ combining }) => combining?.at === 'waiting');
  const agentWorks = useAgentWorks(project);
  const isHere = useRef(true);
  useEffect(() => {
    // Set here and not only in `useRef`, because React's strict mode runs an effect, its cleanup
    // and the effect again. Without this line the ref would stay false after that and failures
    // would go untold.
    isHere.current = true;
    return () => void (isHere.current = false);
  }, []);

  /** What fails after the person has left the project is not told when they come back. */
  const told = async (act: () => Promise<unknown>) => {
    // An old failure goes before the new attempt starts, so the two are never mixed up.
    changeSync(project, { failure: null });
    try {
      await act();
    } catch (failure) {
      if (isHere.current) changeSync(project, { failure: failureSentence(failure) });
    }
  };
  // `told` catches what is thrown, so the returned handler can drop the promise without an
  // unhandled rejection.
  const press = (act: () => Promise<SyncStatus>) => () => void told(() => actOnSync(project, act));
  /** Beside whatever goes on, which it may end. */
  const beside = (act: () => Promise<SyncStatus>) => () =>
    void told(async () => changeSync(project, { status: await act() }));

  return {
    project,
    blocked: agentWorks
      ? 'An agent is at work on this film. Wait until it is done.'
      : held
        ? 'Sync is at work. Wait until it is done.'
        : null,
    startAndSend: () => void told(() => syncNow(project, { reportsConflict: false })),
    // An empty note counts as none and sends no summary at all. `press` only makes a handler,
    // hence the call at the end.
    send: (note) => press(() => desktop.sync.send(project, note ? { summary: { text: note, source: 'user' } } : {}))(),
    get: press(() => desktop.sync.get(project)),
    check: press(() => desktop.sync.check(project)),
    cancel: beside(() => desktop.sync.cancel(project)),
    stop: beside(() => desktop.sync.stop(project)),
    signIn: () => void told(signInNow),
    switchWorkspace: (id) => told(() => switchTo(id)),
    copy: () => turnSyncPanel('copy'),
    ...(status.at === 'both-changed' && {
      // The closure keeps the `status` of this render, already narrowed to `both-changed`, which
      // is what the comparison opens with.
      compare: () => {
        closeSyncPanel();
        openCompare(project, status);
      },
    }),
    ...(isCombined && { sendCombined: press(() => sendCombined(project)) }),
  };
}

/**
 * Without the flag the id plays no part: the person signs out and in again. Signing in waits for
 * signing out to finish.
 */
async function switchTo(id: string) {
  if (!flagOn('vantora-desktop-workspace-folders')) {
    await signOut();
    return signInNow();
  }
  // Its name is asked about where something would stop.
  await readWorkspaces();
  return switchToWorkspace(id);
}
