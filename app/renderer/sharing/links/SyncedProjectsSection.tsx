/*
 * Shows the projects that the workspace keeps in the cloud as a grid of pictures, with how much of
 * the plan they use. createSyncedProjects holds the copies, their sync states and the running
 * action; the cloud store is read beside it for preview pictures. follow loads the copies at
 * mount, and Get or Remove goes to the store, which reads them again after a success. What a tile
 * offers depends on where the project lies, on its sync state and on whether the person is
 * removing some.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { systemWords } from '../../frame/platform.ts';
import { readCloud, useCloud } from '../cloud/cloudStore.ts';
import { Note } from '../Note.tsx';
import { CloudSection, ProjectThumb } from './cloudPieces.tsx';
import { createSyncedProjects } from './createSyncedProjects.ts';
import { Unread } from './Unread.tsx';

/**
 * Two rows of the four columns below.
 */
const few = 8;

/** What asks for the person; nothing for a project that is well. */
function attention(status: SyncStatus | undefined): string | undefined {
  // Undefined is a project whose status could not be read; like the states not named here it falls
  // to the default and shows no warning.
  switch (status?.at) {
    case 'both-changed':
      return 'Choose what to keep';
    case 'failed':
      return 'Sync failed';
    case 'update-available':
      return 'A new version to get';
    case 'off':
      return 'Sync is off';
    default:
      return undefined;
  }
}

export function SyncedProjectsSection() {
  // The function itself goes in, not its result, so React calls it for the first state and
  // re-renders keep the same store.
  const [synced] = useState(createSyncedProjects);
  useEffect(() => synced.follow(), [synced]);
  const { failure, isActing, isReading, read, refused, statuses, unread } = useStore(synced.store);
  const list = useCloud((cloud) => cloud.list);
  // Asks only where the shared list is not there yet. It brings just the pictures, so the section
  // does not wait for it.
  useEffect(() => {
    if (!list) void readCloud();
  }, [list]);
  const [isWhole, setWhole] = useState(false);
  const [isManaging, setManaging] = useState(false);
  // Nothing shows until the first reading ends, well or badly. After a later one fails, `read`
  // still holds the earlier copies, and the failure and the grid show together.
  if (!read && !unread) return null;
  const { allowance = null, capped = false, copies = [] } = read ?? {};
  const shown = isWhole ? copies : copies.slice(0, few);
  // Preview by composition, across the workspaces in the list. A tile without an entry falls back
  // to what ProjectThumb finds on this computer.
  const pictures = new Map(
    (list?.at === 'listed' ? list.workspaces : []).flatMap(({ projects }) =>
      projects.map(({ compositionId, previewUrl }) => [compositionId, previewUrl]),
    ),
  );
  // Without a limit there is no meter and the heading counts the copies: “12”, or “12+” when the
  // reading was capped. With a limit of 5 and 3 used it reads “3 of 5”.
  const limit = allowance?.limit;

  // The bar is cut at full width: 7 used of 5 gives 1.4 and draws as 1. A limit of 0 divides by 1
  // instead, which keeps the scale a number.
  return (
    <CloudSection
      title="Synced projects"
      data-cloud-synced
      count={
        allowance && limit != null ? `${allowance.used} of ${limit}` : read && `${copies.length}${capped ? '+' : ''}`
      }
      action={
        copies.length > 0 && (
          <Button className="-mr-3 text-ink-2" aria-pressed={isManaging} onClick={() => setManaging(!isManaging)}>
            {isManaging ? 'Done' : 'Remove some…'}
          </Button>
        )
      }
    >
      {allowance && limit != null && (
        <span
          role="meter"
          aria-label="Synced projects that the plan holds"
          aria-valuemin={0}
          aria-valuemax={limit}
          aria-valuenow={allowance.used}
          className="mb-4 block h-[3px] overflow-hidden rounded-[2px] bg-line-strong"
        >
          <span
            className="block h-full origin-left bg-ink-2"
            style={{ transform: `scaleX(${Math.min(1, allowance.used / Math.max(1, limit))})` }}
          />
        </span>
      )}
      {unread && <Unread sentence={unread} isReading={isReading} onRetry={() => void synced.load()} />}
      {failure && (
        <div className="mb-3">
          <Note tone="failed">{failure}</Note>
        </div>
      )}
      {read && copies.length === 0 && (
        <p className="flex items-center gap-3 rounded-panel border border-dashed border-line-strong p-4 text-read text-ink-2">
          <Icon name="cloudUp" size={18} />
          Sync a project from its toolbar and it shows up here, on every computer you sign in on.
        </p>
      )}
      {copies.length > 0 && (
        <ul className="grid grid-cols-4 gap-x-3 gap-y-4">
          {shown.map(({ compositionId, projectPath, title: name }) => {
            const title = name || 'Untitled';
            // Only a project on this computer has a folder to look a status up by. Its warning
            // takes the place of `line`, which moves to the tooltip.
            const asks = projectPath ? attention(statuses[projectPath]) : undefined;
            const line = projectPath ? `On this ${systemWords.computer}` : 'In the cloud';
            // Keeps the button in sight without hovering, gives it the focus and changes its words
            // to “Try again”.
            const hasFailed = refused === compositionId;
            // Holds for every tile at once, as the store drops a second action while one runs.
            const isOff = isReading || isActing;
            // While managing, each tile offers Remove. Otherwise a project that is only in the
            // cloud offers Get, a local one with a warning offers Open, and a local one without a
            // warning has no button.
            return (
              <li key={compositionId} className="group/copy min-w-0 text-tool">
                <ProjectThumb
                  src={pictures.get(compositionId)}
                  path={projectPath}
                  title={title}
                  className="w-full rounded-panel"
                >
                  {isManaging ? (
                    <span data-chrome="night" className="absolute inset-0 grid place-items-center bg-scrim-film">
                      <Button
                        size="tool"
                        kind="solid"
                        disabled={isOff}
                        aria-label={`Remove ${title} from the cloud`}
                        icon={<Icon name="trash" size={13} />}
                        onClick={() => void synced.remove(compositionId)}
                      >
                        Remove
                      </Button>
                    </span>
                  ) : (
                    (!projectPath || asks) && (
                      <span
                        data-chrome="night"
                        data-shown={hasFailed || undefined}
                        className="absolute inset-0 grid place-items-center bg-scrim-film opacity-0 transition-opacity group-hover/copy:opacity-100 focus-within:opacity-100 data-shown:opacity-100"
                      >
                        <Button
                          size="tool"
                          kind="solid"
                          disabled={isOff}
                          autoFocus={hasFailed}
                          aria-label={
                            projectPath ? `Open ${title}` : hasFailed ? `Try again to get ${title}` : `Get ${title}`
                          }
                          icon={!projectPath && <Icon name={hasFailed ? 'rerun' : 'cloudDown'} size={13} />}
                          onClick={() =>
                            projectPath
                              ? void navigateTo({ kind: 'project', path: projectPath })
                              : void synced.get(compositionId)
                          }
                        >
                          {projectPath ? 'Open' : hasFailed ? 'Try again' : 'Get'}
                        </Button>
                      </span>
                    )
                  )}
                </ProjectThumb>
                <span className="mt-1.5 block truncate">{title}</span>
                <span className="flex items-center gap-1.5 truncate text-micro text-ink-3" title={asks && line}>
                  {asks && <span aria-hidden className="size-1.5 flex-none rounded-full bg-waiting" />}
                  {asks ?? line}
                </span>
              </li>
            );
          })}
        </ul>
      )}
      {copies.length > few && (
        <Button className="mt-2 -ml-3 text-ink-2" onClick={() => setWhole(!isWhole)}>
          {isWhole ? 'Show fewer' : `Show all ${copies.length}`}
        </Button>
      )}
    </CloudSection>
  );
}
