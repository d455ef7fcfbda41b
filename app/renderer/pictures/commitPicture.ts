/*
 * Brings a finished picture edit into the film and reports it. A request that carries a video goes
 * to runVideoCutOut and ends here; for a still picture the desktop bridge commits the change, the
 * requester's onDone runs, and a notice follows. That notice is built from the ids the commit
 * returns: historyEntryId drives Undo and vnaId drives the offer to use the new picture
 * everywhere, so it has to wait for the commit.
 */
import type { PictureCommit, PictureCommitted } from '@vantora/studio-contracts/media/pictureCommit.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import type { PictureRequest } from './pictureEdit.ts';
import { undoPictureStep } from './undoPictureStep.ts';
import { runVideoCutOut } from './video/runVideoCutOut.ts';

const { showNotice } = noticeChannel('media');

/** Writes what was made of a picture into the film, tells so and offers the way back. */
export async function commitPicture(request: PictureRequest, change: PictureCommit): Promise<void> {
  // It takes its time, and the person may go on meanwhile.
  if (request.video) return void runVideoCutOut(request, request.video, change);
  // If the commit rejects, the error goes to the caller, and neither onDone nor the notice runs.
  const done = await desktop.image.commit(change);
  request.onDone?.();
  // The change is already written by now, so a failed listing counts as "not used elsewhere" and
  // merely costs the second button.
  const others = await isUsedElsewhere(change).catch(() => false);
  tell(request, change, done, others);
}

/**
 * Without a target the answer is false and the media list is not asked for.
 */
async function isUsedElsewhere({ projectId, assetPath, targetVnaId }: PictureCommit): Promise<boolean> {
  if (targetVnaId === null) return false;
  const media = await desktop.media.list(projectId);
  return media.some(({ path, usedCount }) => path === assetPath && usedCount > 0);
}

function tell(request: PictureRequest, change: PictureCommit, done: PictureCommitted, others: boolean) {
  const { vnaId, historyEntryId } = done;
  const projectId = request.project.path;
  const thing = change.label || 'it';
  const words = {
    cutOut: `Cut ${thing} out`,
    removeObject: `Took ${thing} off the picture`,
    removeBackground: 'Removed the background',
  }[change.verb];
  // A cut-out never gets the offer, whatever the usage count says.
  const everywhere = others && vnaId !== undefined && change.verb !== 'cutOut';
  showNotice(
    request.target ? words : `${words}. The new picture is with your media.`,
    'info',
    {
      label: 'Undo',
      run(dismiss) {
        dismiss();
        void undoPictureStep(projectId, historyEntryId);
      },
    },
    {
      distinct: true,
      ...(everywhere && {
        secondary: {
          label: 'Use everywhere',
          run(dismiss) {
            dismiss();
            const file = request.target?.file;
            // The file key is left out altogether when the request has no target.
            desktop.image.useEverywhere({ projectId, vnaId, ...(file && { file }) }).then(
              ({ updated }) => showNotice(`${updated} more ${updated === 1 ? 'place shows' : 'places show'} it now`),
              (failure: unknown) => showNotice(failureSentence(failure), 'error'),
            );
          },
        },
      }),
    },
  );
}
