/*
 * Reads the workspaces and offers to begin syncing to the one that is signed in. Loading, failure,
 * no such workspace and a refused one each get their own words. A full one gives the whole place
 * to RoomToSync, whose onFreed reads the workspaces again, so this view returns once the new
 * answer shows room.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useNewestCopy } from '../newestCopy.ts';
import { useReading } from '../useReading.ts';
import { isFull, projectCount } from './allowance.ts';
import { Say, StepButton, UnreadList } from './PanelParts.tsx';
import { RoomToSync } from './RoomToSync.tsx';
import type { SyncActions } from './syncActions.ts';

/**
 * Stands outside the component, so useReading is given the same function on every render.
 */
const readWorkspaces = () => desktop.sync.workspaces();

/**
 * Keyed by a workspace's `refused` value. The sentence shows under the workspace's name and is
 * also the reason the button gives for being blocked.
 */
const refusals = {
  'not-enabled': 'Sync isn’t on for this workspace yet.',
  byok: 'This workspace works with its own API key, and Zentrik doesn’t sync for those.',
};

/** Where a project would sync to, and the press that begins it. */
export function StartSync({ actions }: { actions: SyncActions }) {
  const { reading, again } = useReading(readWorkspaces);
  const newest = useNewestCopy(({ title }) => title);
  // The first signed-in workspace counts. Undefined covers loading, failure and an answer without
  // one; the branches below tell these apart by reading.at.
  const workspace = reading.at === 'ready' ? reading.answer.find(({ signedIn }) => signedIn) : undefined;
  // Would read “Sync to undefined” without a workspace, but both places that use it are reached
  // only with one.
  const action = `Sync to ${workspace?.name}`;
  if (workspace && isFull(workspace.allowance)) return <RoomToSync actions={actions} label={action} onFreed={again} />;
  return (
    <>
      <Say>Open it on your other computers and edit it with your team.</Say>
      {reading.at === 'loading' && <Say quiet>Loading your workspaces…</Say>}
      {reading.at === 'failed' && <UnreadList actions={actions} sentence={reading.sentence} onRetry={again} />}
      {reading.at === 'ready' && !workspace && <Say>This account isn’t in a workspace that can sync.</Say>}
      {workspace && (
        <>
          <div data-sync-workspace={workspace.id} className="mb-3">
            <b title={workspace.name} className="block truncate font-strong">
              {workspace.name}
            </b>
            <span className={workspace.refused ? 'text-ink-3' : 'text-ink-2'}>
              {workspace.refused ? refusals[workspace.refused] : 'Anyone here can edit it.'}
            </span>
            {newest && <span className="block truncate text-tool text-ink-3">“{newest}” was synced there last.</span>}
          </div>
          <StepButton
            actions={actions}
            blocked={workspace.refused && refusals[workspace.refused]}
            icon={<Icon name="cloudUp" size={15} />}
            onClick={actions.startAndSend}
          >
            <span className="truncate">{action}</span>
          </StepButton>
          <p className="mt-1.5 mb-1 text-center text-tool text-ink-3">
            {workspace.allowance?.limit != null && `${projectCount(workspace.allowance)}. `}
            You can stop at any time.
          </p>
        </>
      )}
    </>
  );
}
