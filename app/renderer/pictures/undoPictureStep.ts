import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';

/** Takes back what was made of a picture or of a clip, as long as nothing was changed over it. */
export async function undoPictureStep(projectId: Folder, historyEntryId: string): Promise<void> {
  const answer = await desktop.image
    .undoCommit({ projectId, historyEntryId })
    .catch((failure: unknown) => ({ ok: false as const, reason: failureSentence(failure) }));
  if (!answer.ok) noticeChannel('media').showNotice(answer.reason, 'error');
}
