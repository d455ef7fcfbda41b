/*
 * Puts the share button in a project's frame and picks which kind of sharing stands behind it.
 * ReviewShare creates the share and updater stores, hands them to the panel through
 * SharingContext, and draws the button's face from sync, rendering and upload state. A press opens
 * the panel through share.press, and a press while it is open closes it.
 */
import { ShareToggle } from '@vantora/kit/share/ShareToggle.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useAccount } from '../account/accountStore.ts';
import { useProjectExports } from '../exports/projectExports.ts';
import { offerShare } from '../frame/project/shareOffer.ts';
import { useProjectSync } from '../sync/projectSync.ts';
import { createProjectSharing } from './projectSharing.ts';
import { PublicLinkButton } from './publicLink/PublicLinkButton.tsx';
import { useReviewAccess, useShareFiles } from './reviewFlags.ts';
import { shareFace } from './shareFace.ts';
import { SharingContext } from './SharingContext.ts';
import { SharingPanel } from './SharingPanel.tsx';

/** Shares the project. Without the maker's services there is nowhere to, and nothing shows. */
export function ShareButton({ project }: { project: RecentProject }) {
  const hasServices = useAccount(({ account }) => account !== null);
  // The key gives another project path a fresh component, and with it new stores; otherwise the
  // state made for the first project would be kept.
  return hasServices ? <OfferedShare key={project.path} project={project} /> : null;
}

function OfferedShare({ project }: { project: RecentProject }) {
  const hasPages = useReviewAccess();
  // Compared with false on purpose: while the answer is not yet known, the review variant shows.
  const isSignedIn = useAccount(({ account }) => account?.state === 'signed-in');
  // A press that waits for the sign-in goes on where it began.
  return isSignedIn && hasPages === false ? <PublicLinkButton project={project} /> : <ReviewShare project={project} />;
}

function ReviewShare({ project }: { project: RecentProject }) {
  // The initializer function runs on mount alone, so later renders keep the same share and
  // updater.
  const [{ share, updater }] = useState(() => createProjectSharing(project));
  // What follow returns is handed to React as the effect's cleanup.
  useEffect(() => share.follow(), [share]);
  // Lets other parts of the frame start sharing this project; if the panel is already open, the
  // request does nothing more.
  useEffect(() => offerShare(share.project, (origin) => share.now().isOpen || void share.press(origin)), [share]);
  const sharesFiles = useShareFiles() === true;
  const isOpen = useStore(share.store, (state) => state.isOpen);
  const status = useStore(share.store, (state) => state.status);
  const { step } = useStore(updater.store);
  // The first export in the project's line that has left the queue, whose progress the button
  // shows.
  const rendering = useProjectExports(project.path).line.find(({ queued }) => !queued);
  const sync = useProjectSync(project.path);
  const button = useRef<HTMLButtonElement>(null);
  // Memoized so that a render for export progress alone does not hand every reader of the context
  // a new object.
  const context = useMemo(
    () => ({ project, share, updater, sync, sharesFiles, close: () => share.set({ isOpen: false }) }),
    [project, share, updater, sync, sharesFiles],
  );
  // A rendering step with no export in line yet counts as 0 progress, while null means that
  // nothing is being rendered.
  const face = shareFace({
    view: sync?.view ?? null,
    isShared: Boolean(status?.url),
    rendering: step === 'rendering' ? (rendering?.progress ?? 0) : null,
    isWorking: step !== null,
    uploading: status?.version?.exporting ?? null,
  });
  return (
    <SharingContext value={context}>
      <ShareToggle
        ref={button}
        face={face}
        open={isOpen}
        named
        className="no-drag"
        onClick={() => (isOpen ? context.close() : void share.press())}
      />
      <SharingPanel anchor={button} isOpen={isOpen} />
    </SharingContext>
  );
}
