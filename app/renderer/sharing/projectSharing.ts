import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { projectSync } from '../sync/projectSync.ts';
import { createShare } from './createShare.ts';
import { createUpdater } from './createUpdater.ts';
import { renderVideo } from './renderVideo.ts';

/** The share page of a project on the screen, with what keeps it up to date; both work on while the panel is closed. */
export function createProjectSharing(project: Pick<RecentProject, 'id' | 'path'>) {
  const share = createShare(project.path, { settled: tellFailure });
  const close = () => share.set({ isOpen: false });
  const updater = createUpdater(share, {
    sync: () => projectSync(project.path),
    renderer: () => ({ start: () => renderVideo(project, share.now().renderPlace) }),
    handOver: close,
  });

  function tellFailure(status: ReviewStatus | null) {
    const failure = status?.version?.failure;
    if (!failure || share.now().isOpen) return;
    const look = { label: 'Show', run: () => void share.press() };
    noticeChannel('share').showNotice(`Your share page was not updated. ${failure}`, 'error', look);
  }
  return { share, updater };
}
