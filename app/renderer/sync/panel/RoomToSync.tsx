/*
 * Lists a workspace's synced projects and lets the person remove some until another one fits. The
 * copies are read first; with an answer in hand, the allowance decides the note above the list and
 * whether the sync button below it is blocked. The list holds the state of a running removal and
 * the failures by row. After a removal it calls back to the outer component, which reads the
 * copies again and tells its own caller if there is room. What counts as full thus comes from the
 * latest reading, not from counting rows.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { SmallSpinner } from '@vantora/kit/marks/SmallSpinner.tsx';
import { NOT_REMOVED } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { SyncAllowance } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { useRef, useState } from 'react';
import { systemWords } from '../../frame/platform.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';
import { readCopies } from '../newestCopy.ts';
import { useReading } from '../useReading.ts';
import { isFull, projectCount } from './allowance.ts';
import { Say, StepButton, SyncNote, UnreadList } from './PanelParts.tsx';
import type { SyncActions } from './syncActions.ts';

/**
 * Taken from the result of the bridge call itself, so the rows follow its shape without a second
 * declaration to keep in step.
 */
type Copy = Awaited<ReturnType<typeof desktop.sync.cloudCopies>>['copies'][number];

interface RoomToSyncProps {
  actions: SyncActions;
  label?: string;
  /** The workspace has room again. */
  onFreed?: () => unknown;
}

/** For a workspace that holds as many synced projects as it may: one has to go before another comes. */
export function RoomToSync({ actions, label = 'Sync now', onFreed }: RoomToSyncProps) {
  const { reading, again } = useReading(readCopies);
  // Until the copies have been read, neither the list nor the sync button is drawn, so nothing can
  // be started from here before there is an answer.
  if (reading.at === 'loading') return <Say quiet>Loading synced projects…</Say>;
  if (reading.at === 'failed') return <UnreadList actions={actions} sentence={reading.sentence} onRetry={again} />;
  const { allowance, capped, copies } = reading.answer;
  const full = isFull(allowance);
  return (
    <>
      <SyncNote tone={full ? 'amber' : 'plain'} icon={full ? 'cloud' : 'cloudCheck'}>
        {roomWords(allowance, full)}
      </SyncNote>
      {copies.length > 0 && (
        <CopyList
          copies={copies}
          onRemoved={async () => {
            // Reads again instead of subtracting one, because the answer alone tells what the
            // workspace holds now. Going from 5 of 5 to 4 of 5 calls onFreed; going from 6 of 5 to
            // 5 of 5 does not, since that is still full. Without an answer onFreed isn't called
            // either.
            const now = await again();
            if (now && !isFull(now.allowance)) onFreed?.();
          }}
        />
      )}
      {capped && <Say quiet>Only the newest are listed here; Home lists them all.</Say>}
      <StepButton
        actions={actions}
        blocked={full ? 'Remove a project from the cloud first.' : undefined}
        icon={<Icon name="cloudUp" size={15} />}
        onClick={actions.startAndSend}
      >
        <span className="truncate">{label}</span>
      </StepButton>
    </>
  );
}

function roomWords(allowance: SyncAllowance | null, full: boolean): string {
  if (!allowance || allowance.limit === null)
    return 'This workspace has as many synced projects as its plan allows. Remove one from the cloud to sync this project.';
  const count = projectCount(allowance);
  return full
    ? `This workspace has ${count}, the most its plan allows. Remove one from the cloud to sync this project.`
    : `This workspace now has ${count}. You can sync this project.`;
}

/** A browser tab cannot ask the question that comes before a removal. */
const canRemove = () => 'removeFromCloud' in desktop.sync;

function CopyList({ copies, onRemoved }: { copies: Copy[]; onRemoved: () => Promise<unknown> }) {
  // Id of the copy being removed. One removal runs at a time: while this is set, that row shows a
  // spinner and the buttons of the other rows are disabled.
  const [removing, setRemoving] = useState<string>();
  // Keyed by composition id, so a failure stays under its own row while other rows are tried.
  const [failures, setFailures] = useState<Record<string, string>>({});
  // A failed removal looks in here for its row by data-sync-copy, to give the focus back to that
  // row's button. The id goes through CSS.escape, so quotes or backslashes in it can't break the
  // selector.
  const list = useRef<HTMLUListElement>(null);

  async function remove({ compositionId: id, title }: Copy) {
    setRemoving(id);
    // Takes this row's earlier failure out before the new try and leaves the other rows' sentences
    // alone.
    setFailures(({ [id]: _old, ...others }) => others);
    try {
      await desktop.sync.removeFromCloud(id);
      // Awaited so that the spinner stays, and the other buttons stay disabled, while the project
      // list and the copies are being refreshed.
      await Promise.all([refreshProjects(), onRemoved()]);
    } catch (failure) {
      const words = failureSentence(failure);
      // NOT_REMOVED is the one sentence that isn't shown: the row then just gets its button and
      // the focus back.
      if (words !== NOT_REMOVED) setFailures((now) => ({ ...now, [id]: `“${title}” wasn’t removed. ${words}` }));
      // The button comes back with the next picture.
      requestAnimationFrame(() =>
        list.current?.querySelector<HTMLElement>(`[data-sync-copy="${CSS.escape(id)}"] button`)?.focus(),
      );
    } finally {
      // Runs after success and failure alike; without it a failed removal would leave its spinner
      // up and the other rows locked.
      setRemoving(undefined);
    }
  }

  return (
    <ul ref={list} aria-label="Synced projects" className="-mx-2 mb-3 max-h-60 overflow-y-auto">
      {copies.map((copy) => {
        const { compositionId: id, projectPath, title } = copy;
        return (
          <li key={id} data-sync-copy={id} className="px-2 py-1">
            <span className="flex min-h-control items-center gap-2">
              <span className="min-w-0 flex-1">
                <b className="block truncate font-strong">{title || 'Untitled'}</b>
                <span className="block truncate text-tool text-ink-3">
                  {projectPath ? `Also on this ${systemWords.computer}` : 'Only in the cloud'}
                </span>
              </span>
              {removing === id ? (
                <span role="status" className="flex items-center gap-1.5 text-tool text-ink-2">
                  <SmallSpinner size={13} /> Removing…
                </span>
              ) : (
                canRemove() && (
                  <Button
                    aria-label={`Remove ${title} from the cloud`}
                    disabled={removing !== undefined}
                    onClick={() => void remove(copy)}
                  >
                    Remove
                  </Button>
                )
              )}
            </span>
            {failures[id] && (
              <SyncNote tone="danger" icon="warn">
                {failures[id]}
              </SyncNote>
            )}
          </li>
        );
      })}
    </ul>
  );
}
