/*
 * Checks the folders that a request refers to, one after another, and rejects at the first that is
 * not allowed, so callers must wait for it before they use the attachments.
 */
import { checkDroppedFolder } from '@vantora/agent-runtime/projects/droppedFolder.ts';
import { REFERENCE_PREFIX } from '@vantora/agent-runtime/runs/runFolders.ts';
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import { readHandedPaths } from '../projects/handedPaths.ts';
import type { AgentService } from './agentService.ts';

/** A page may hand over the person's projects, and folders that the person has picked; nothing else on the disk. */
export async function checkAttachments(
  { checkProject }: Pick<AgentService, 'checkProject'>,
  project: string,
  attachments: readonly Attachment[] | undefined,
  event: CallEvent,
): Promise<void> {
  for (const { kind, path, readOnly } of attachments ?? []) {
    // Attachments without the prefix are not looked at here.
    if (!path.startsWith(REFERENCE_PREFIX)) continue;
    const folder = path.slice(REFERENCE_PREFIX.length).trim();
    if (kind === 'project') await checkProject(folder);
    else readHandedPaths([folder], event);
    // A read-only folder has to pass this as well as the check of handed paths above.
    if (kind === 'folder' && readOnly) await checkDroppedFolder(folder, project);
  }
}
