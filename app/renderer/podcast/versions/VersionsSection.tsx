/*
 * Lists the versions of a podcast edit and lets the person switch, rename, remove and add them.
 * The list comes from the version store, and nothing here changes it directly: each action goes to
 * the desktop side, and the rows follow when the store gets a new view. All actions share one
 * `useAct`, so only one runs at a time and its failure shows below the list. Only the name being
 * typed is kept here.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { VersionNameField } from '@vantora/kit/versions/VersionNameField.tsx';
import { versionLine } from '@vantora/studio-contracts/podcast/versionMap.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { Fold } from '../made/Fold.tsx';
import type { DoneStatus } from '../podcastStore.ts';
import { Problem } from '../Told.tsx';
import { useAct } from '../useAct.ts';
import { versionCompareChips } from '../lines/toolLines.ts';
import { pieceNames } from './pieceLabels.ts';
import { newNamedVersion, switchVersion, useVersions } from './versionStore.ts';

/** Several edits of one recording. Each is a project of its own, and they share what they have in common. */
export function VersionsSection({ project, status }: { project: Folder; status: DoneStatus }) {
  // Null while the versions are not read yet, where there are none and while a flag is off; the
  // whole section is then left out.
  const view = useVersions(project);
  // A second action begun while one runs is dropped, not queued. `busy` holds the name of the
  // running one, which is why the button for a new version spins only for 'new' while the rows are
  // disabled for any.
  const { act, busy, problem } = useAct();
  // Holds one id, so at most one row is a text field; starting to rename another row discards the
  // draft of the first.
  const [renaming, setRenaming] = useState<{ id: string; draft: string } | null>(null);
  if (!view) return null;
  // `clips` may be absent, and is used only to choose the words for removal. `implicit` takes the
  // menu, and with it renaming and removing, off each row.
  const { clips = {}, implicit, seconds, tree } = view;
  // Can be undefined if the active id is not in the list, hence the optional access in the
  // summary.
  const active = tree.versions.find(({ id }) => id === tree.active);
  const rename = ({ draft, id }: { id: string; draft: string }) => {
    // The field closes before the call is made. The row then shows the name from the view, so the
    // old one stands until a changed view arrives, and stays if the call fails.
    setRenaming(null);
    // Compared after trimming: "Main " typed over "Main" counts as the same. An unchanged or blank
    // name ends the renaming without a call.
    const isSame = tree.versions.find((version) => version.id === id)?.name === draft.trim();
    if (draft.trim() && !isSame) void act('rename', () => desktop.podcast.renameVersion(project, id, draft.trim()));
  };
  return (
    <Fold title="Versions" summary={tree.versions.length > 1 ? `${active?.name}, 1 of ${tree.versions.length}` : 'One'}>
      <div data-podcast-versions className="pb-2">
        <ul aria-label="Versions">
          {tree.versions.map(({ color, id, name }, index) => {
            // The active row can't be clicked or removed. The first row can't be removed either,
            // whichever version is active.
            const isActive = id === tree.active;
            // How it differs from the one that is open.
            const open = { seconds: status.episode?.seconds };
            // The active version would be compared with itself, so it gets no chips. For the
            // others the length of the open episode is the base; it is undefined while the status
            // has no episode.
            const chips = isActive ? [] : versionCompareChips(open, { seconds: seconds[id] });
            // The version's own line comes first and the differences follow, joined by dots in the
            // row.
            const told = [
              versionLine(view, id, (piece) => pieceNames[piece]),
              ...chips.map(({ n, word }) => `${n} ${word}`),
            ];
            return (
              <li key={id} data-version={id} className="group/version flex min-h-row items-center gap-2">
                <i aria-hidden className="size-2 flex-none rounded-full" style={{ background: color }} />
                {renaming?.id === id ? (
                  <VersionNameField
                    id={id}
                    draft={renaming.draft}
                    selected={isActive}
                    onDraft={(draft) => setRenaming({ id, draft })}
                    onCommit={() => rename(renaming)}
                    onCancel={() => setRenaming(null)}
                  />
                ) : (
                  <button
                    type="button"
                    aria-current={isActive || undefined}
                    disabled={isActive || busy !== null}
                    onClick={() => void act('switch', () => switchVersion(project, id))}
                    className="min-w-0 flex-1 rounded-control text-left text-ink-2 enabled:hover:text-ink aria-[current]:text-ink"
                  >
                    <b className="block truncate font-strong">{name}</b>
                    <span className="block truncate text-micro text-ink-3">{told.join(' · ')}</span>
                  </button>
                )}
                {!implicit && (
                  <DropdownMenu
                    aria-label={`More about ${name}`}
                    align="end"
                    trigger={
                      <IconButton
                        size="mini"
                        label={`More about ${name}`}
                        className="opacity-0 group-focus-within/version:opacity-100 group-hover/version:opacity-100 data-popup-open:opacity-100"
                      >
                        <Icon name="more" size={13} />
                      </IconButton>
                    }
                  >
                    <MenuItem icon={<Icon name="edit" />} onClick={() => setRenaming({ id, draft: name })}>
                      Rename
                    </MenuItem>
                    <MenuItem
                      icon={<Icon name="trash" />}
                      tone="danger"
                      blocked={
                        index === 0 ? "Main can't be removed." : isActive ? 'Switch to another version first.' : null
                      }
                      onClick={() => void act('remove', () => desktop.podcast.removeVersion(project, id))}
                    >
                      {clips[id] ? 'Remove this clip' : 'Remove'}
                    </MenuItem>
                  </DropdownMenu>
                )}
              </li>
            );
          })}
        </ul>
        <Button
          size="tool"
          className="-ml-2.5"
          busy={busy === 'new'}
          icon={<Icon name="plus" size={14} />}
          onClick={() => void act('new', () => newNamedVersion(project, `Version ${tree.versions.length + 1}`))}
        >
          New version
        </Button>
        <Problem>{problem}</Problem>
      </div>
    </Fold>
  );
}
