/*
 * Tells the owner whether the project's files go along with the shared video, and offers a sync
 * where that would help. The files state picks the sentence, and the table of words decides
 * whether a button follows it. The button is a component of its own, so its update hooks run just
 * while it is shown.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { FilesState, ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useEffect } from 'react';
import { track } from '../../frame/reports.ts';
import { editOffer } from '../accessWords.ts';
import { useUpdateBusy, useSharing } from '../SharingContext.ts';
import { useRenderPlace } from '../renderPlace.tsx';
import { useFilesState } from './filesState.ts';
import { useUpdatePress } from './useUpdatePress.ts';

/**
 * States that a sync from here can mend have an entry. For another state, such as 'included', the
 * lookup gives undefined and no button is drawn.
 */
const sync: Partial<Record<FilesState['at'], { words: string; press: string }>> = {
  not_synced: {
    words:
      'Files not included. Sync so people with Can edit can open it in Studio. Nothing has changed since the render.',
    press: 'Sync now',
  },
  changed: {
    words: "Files not included. You edited after this render, so the files don't match the video.",
    press: 'Sync, then render again',
  },
};

export function FilesLine({ status }: { status: ReviewStatus }) {
  const { project, sharesFiles } = useSharing();
  // A page that was taken down counts as not offered, whatever its entitlements say.
  const isOffered = editOffer(sharesFiles, status.entitlements) === 'offered' && !status.takedown;
  const { at, workspace } = useFilesState(project.path, isOffered, String(status.version?.last?.exportedAt));
  // Runs when the state changes and not on every render, so a line that stays at 'changed' is
  // counted once while it is mounted.
  useEffect(() => {
    if (at !== 'off') track(`share_files_line:${at}`);
  }, [at]);
  if (at === 'off') return null;
  return (
    <div role="status" aria-label="Project files" className="mt-1.5 flex gap-1.5 text-tool text-ink-3">
      <Icon name={at === 'included' ? 'check' : 'file'} size={15} className="mt-px flex-none" />
      <span>
        {at === 'included' && 'Files included · people who can edit can open it in Studio'}
        {at === 'other_workspace' && `This project syncs to ${workspace}. Switch to ${workspace} to include its files.`}
        {sync[at] && (
          <>
            {sync[at].words} <SyncFiles state={at} words={sync[at].press} />
          </>
        )}
      </span>
    </div>
  );
}

function SyncFiles({ state, words }: { state: FilesState['at']; words: string }) {
  // Asks the update to treat the files as required, unlike the plain update buttons, which pass no
  // such option.
  const press = useUpdatePress(useRenderPlace(), { files: 'required' });
  const isBusy = useUpdateBusy();
  return (
    <TextButton
      disabled={isBusy}
      onClick={() => {
        track(`share_files_sync:${state}`);
        press();
      }}
    >
      {words}
    </TextButton>
  );
}
