/*
 * Shows the builds as a list on the left and the notes of the picked one on the right. The choice
 * is local state, and the running build decides which entries count as still to come. The entries
 * must not be empty and are expected newest first, since the first one serves as fallback, carries
 * the "Coming" marker and is named as the build that brings the others.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { buildNumber } from '@vantora/studio-contracts/updates/buildNumber.ts';
import type { ChangelogEntry } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { Fragment, useState } from 'react';
import { releaseDay, ReleaseNotes } from './ReleaseNotes.tsx';

interface ChangelogDialogProps {
  entries: readonly ChangelogEntry[];
  /** The running build, where it is known. */
  running: string | undefined;
  /** Shown first. */
  build: string;
  onClose: () => void;
}

/** All builds, and what each has brought. */
export function ChangelogDialog({ build, entries, onClose, running }: ChangelogDialogProps) {
  // The build given is only the starting choice; changing it while the dialog is mounted does not
  // move the selection.
  const [picked, setPicked] = useState(build);
  // A build that is not in the list falls back to the first entry.
  const entry = entries.find((one) => one.build === picked) ?? entries[0]!;
  // An unknown running build counts as infinitely new, so nothing is marked as coming; an entry
  // without a readable number counts as 0. With 12 running and 14, 13 and 12 listed, 14 and 13 are
  // coming: "Coming" stands above 14, "You have" above 12, and the notes of 13 say they come in
  // 14.
  const isComing = (one: string) => (buildNumber(one) ?? 0) > (buildNumber(running) ?? Infinity);
  return (
    <Dialog
      open
      onOpenChange={(isOpen) => isOpen || onClose()}
      title={<span className="sr-only">Changelog</span>}
      className="flex h-[min(580px,100vh-48px)] w-[872px] overflow-hidden p-0! text-read!"
    >
      <ul aria-label="Builds" className="w-[300px] flex-none overflow-y-auto bg-hover px-2 py-3">
        {entries.map((one, place) => {
          const { build: label, date, kind, title } = one;
          // Empty parts drop out before joining, so the dot appears only between a day and
          // "Fixes".
          const day = [releaseDay(date), kind === 'hotfix' && 'Fixes'].filter(Boolean).join(' · ');
          return (
            <Fragment key={label}>
              {place === 0 && isComing(label) && <Marker>Coming</Marker>}
              {label === running && place > 0 && <Marker>You have</Marker>}
              <li>
                <button
                  type="button"
                  data-changelog-row={label}
                  aria-current={one === entry || undefined}
                  onClick={() => setPicked(label)}
                  className="w-full rounded-panel px-2.5 pt-[7px] pb-2 text-left transition-colors hover:bg-hover aria-current:bg-chosen"
                >
                  <span className="figures flex gap-2 text-ink-3">
                    <b className="font-strong text-ink">{label}</b>
                    {day}
                  </span>
                  <span className={classNames('block truncate', kind ? 'text-ink-3' : 'text-ink-2')}>{title}</span>
                </button>
              </li>
            </Fragment>
          );
        })}
      </ul>
      <div className="min-w-0 flex-1 overflow-y-auto px-6 pt-2.5 pb-6">
        <div className="-mr-3.5 mb-1.5 flex justify-end">
          <IconButton label="Close" onClick={onClose}>
            <Icon name="close" />
          </IconButton>
        </div>
        <ReleaseNotes
          key={entry.build}
          entry={entry}
          meta={isComing(entry.build) && entry !== entries[0] ? `Coming in ${entries[0]!.build}` : ''}
        />
      </div>
    </Dialog>
  );
}

/**
 * A list item itself, because it stands directly in the list between the rows of builds.
 */
const Marker = ({ children }: { children: string }) => (
  <li className="px-2.5 pt-2 pb-1 text-tool text-ink-3">{children}</li>
);
