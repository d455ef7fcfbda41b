/*
 * Hands out a click handler that runs the updater with the given wish, after a check on the upload
 * when the video is rendered in the cloud.
 */
import type { VersionFiles } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { CloudChoice } from '../../exports/useCloudChoice.ts';
import { isCurrentVideo } from '../exportCheck.ts';
import { useSharing } from '../SharingContext.ts';
import { readFilesAgain } from './filesState.ts';

/** Brings the share page up to date: sends, renders and uploads what is not there yet. */
export function useUpdatePress(
  cloud: CloudChoice,
  wish: { addVideo?: boolean; files?: VersionFiles | undefined } = {},
): () => void {
  const { project, sync, updater } = useSharing();
  async function press() {
    if (cloud.where === 'cloud') {
      const last = await desktop.render.lastExport(project.path).catch(() => null);
      // The check is skipped for a current export; a refusal ends the press before anything is
      // updated.
      if (!isCurrentVideo(last) && !(await cloud.checkUpload())) return;
    }
    const outcome = await updater.update(undefined, wish);
    if (outcome === 'done') sync?.forgetChoice();
    readFilesAgain();
  }
  return () => void press();
}
