/*
 * Joins what the share store, the updater, the sync and the exports know into one standing, from
 * which the panel is drawn, and gives the press that goes the whole way. The press queues the
 * addresses, asks about the cloud where a render would go there, lets the updater run, and copies
 * the link once that is done.
 */
import type { AccessMode } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { SyncView } from '@vantora/studio-contracts/sync/projectSync.ts';
import { useEffect, useState } from 'react';
import { useProjectExports } from '../../exports/projectExports.ts';
import type { CloudChoice } from '../../exports/useCloudChoice.ts';
import { mayHaveAccess } from '../accessWords.ts';
import { createLinkNow, isStoryboardReady } from '../createLink.ts';
import { isCurrentVideo } from '../exportCheck.ts';
import { queueEmails } from '../people/queuedEmails.ts';
import { uploadWords } from '../sharePage.ts';
import type { FirstShare } from '../shareSteps.ts';
import { useShare, useSharing, useUpdater } from '../SharingContext.ts';
import { usePercents } from '../usePercents.ts';
import { finishFirstShare } from './finishFirstShare.ts';

/**
 * Changes with `toSend` at 0 count as uploaded, since nothing is left to send; with `toSend` at 3
 * they do not.
 */
const isUploaded = (view: SyncView): boolean =>
  view.at === 'up-to-date' || view.at === 'update' || (view.at === 'changes' && view.toSend === 0);

/** How far a project is on its way to its first link, and the press that takes it the whole way. */
export function useFirstShare(cloud: CloudChoice) {
  const { project, share, sharesFiles, sync, updater } = useSharing();
  // An unopened page counts as none: the audience can still be chosen, and the press makes the
  // link.
  const status = useShare((state) => (state.status?.unopened ? null : state.status));
  const destination = useShare((state) => state.destination);
  const audience = useShare((state) => state.initialAudience);
  const { last } = useProjectExports(project.path);
  const run = useUpdater();
  const percents = usePercents();
  const isStoryboard = useStoryboard(project.path) || run.storyboardLink;
  const workspace = useWorkspaceName() ?? destination?.name;
  const [invalid, setInvalid] = useState<string | null>(null);

  const entitlements = destination?.entitlements ?? status?.entitlements ?? null;
  const usual: AccessMode = sharesFiles && mayHaveAccess('team', entitlements) ? 'team' : 'public';
  // The page's own access wins over the pick, and the pick over the default. With neither, it is
  // `team` where files are shared and the entitlements allow it, else `public`.
  const access = status?.access ?? audience ?? usual;
  // An upload that a closed window left under way goes on without a run of this page.
  const exporting = status?.version?.exporting;
  // Such an upload is shown below as a run at `adding`, so the panel counts as working and offers
  // no second press.
  const isUploading = run.step === null && Boolean(exporting);
  const stands: FirstShare = {
    run: isUploading ? { step: 'adding', failed: null } : run,
    uploaded: sync ? (sync.view.at === 'other' ? null : isUploaded(sync.view)) : null,
    rendered: isCurrentVideo(last),
    storyboard: isStoryboard,
    place: cloud.where,
    workspace,
    percents,
    uploading: exporting ? uploadWords(exporting) : undefined,
  };

  async function press() {
    // Comes before anything is rendered or sent, so a bad address stops the press while it has
    // cost nothing.
    const queued = queueEmails(share);
    setInvalid('invalid' in queued ? queued.invalid : null);
    if ('invalid' in queued) return;
    // With a current MP4 or a storyboard there is no cloud render to ask about.
    const rendersInCloud = !stands.rendered && !isStoryboard && cloud.where === 'cloud';
    if (rendersInCloud && !(await cloud.checkUpload())) return;
    // A page that has a link already is brought up to date; only without one is the callback that
    // makes it handed over.
    const outcome = status?.url
      ? await updater.update()
      : await updater.firstShare(() => createLinkNow(share, access), isStoryboard);
    if (outcome === 'done') await finishFirstShare(share, project.name);
  }

  return { access, entitlements, invalid, isWorking: stands.run.step !== null, press, stands, status };
}

function useStoryboard(project: string): boolean {
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    let isShown = true;
    // An answer that comes after the project changed or the panel closed is dropped.
    void isStoryboardReady(project).then((ready) => isShown && setReady(ready));
    return () => {
      isShown = false;
    };
  }, [project]);
  return isReady;
}

function useWorkspaceName(): string | undefined {
  const { sync } = useSharing();
  const [name, setName] = useState<string>();
  // The effect hangs on whether there is a sync, not on the object, so the name is asked for once.
  // If that fails it stays undefined, and the destination's name is used.
  const isSynced = sync !== null;
  useEffect(() => {
    let isShown = true;
    if (isSynced)
      sync.workspaceName().then(
        (found) => isShown && setName(found),
        () => undefined,
      );
    return () => {
      isShown = false;
    };
    // oxlint-disable-next-line react/exhaustive-deps -- the name does not change with each step of a sync
  }, [isSynced]);
  return name;
}
