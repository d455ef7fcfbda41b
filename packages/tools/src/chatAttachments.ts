import type { JobTable } from '@vantora/runs/jobTable.ts';
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';

/** What came with a request, and with those before it in the same chat. */
export function chatAttachments(table: Pick<JobTable, 'all' | 'find'>, id: string | undefined): Attachment[] {
  const job = id === undefined ? undefined : table.find(id);
  if (!job) return [];
  // A question that the app asks outside every chat.
  if (job.own.request.apart) return job.attachments ?? [];
  return table
    .all()
    .filter(
      (other) =>
        other.projectPath === job.projectPath &&
        other.chatStart?.id === job.chatStart?.id &&
        other.startedAt <= job.startedAt &&
        // A request that came with the project could name any folder of this computer.
        !other.shipped,
    )
    .flatMap(({ attachments = [] }) => attachments);
}
