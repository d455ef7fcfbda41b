import { checkDroppedFolder } from '@vantora/projects/droppedFolder.ts';
import { REFERENCE_PREFIX } from '@vantora/runs/runFolders.ts';
import type { Repository } from '@vantora/studio-contracts/bridge/areas/repos.ts';
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import { readHandedPaths } from '@vantora/projects/handedPaths.ts';
import { isPersonsPage } from '../server/isPersonsPage.ts';
import type { AgentService } from '../agents/agentService.ts';

/** Picked as code, now or before an earlier launch. That lets a page attach them as code, and as nothing else. */
const offeredRepos = new Set<string>();

export function offerRepos(repos: Repository[]): Repository[] {
  for (const { path } of repos) offeredRepos.add(path);
  return repos;
}

/**
 * A page may hand over the person's projects, versions of them that the app has put beside them, and folders that the
 * person has picked; nothing else on the disk.
 */
export async function checkAttachments(
  { checkProject, isShown }: Pick<AgentService, 'checkProject' | 'isShown'>,
  project: string,
  attachments: readonly Attachment[] | undefined,
  event: CallEvent,
): Promise<void> {
  for (const { kind, path, readOnly } of attachments ?? []) {
    if (!path.startsWith(REFERENCE_PREFIX)) continue;
    const folder = path.slice(REFERENCE_PREFIX.length).trim();
    if (kind === 'repo' && isPersonsPage(event) && offeredRepos.has(folder)) continue;
    if (kind === 'folder' && readOnly && isShown(folder)) continue;
    if (kind === 'project') await checkProject(folder);
    else readHandedPaths([folder], event);
    if (kind === 'folder' && readOnly) await checkDroppedFolder(folder, project);
  }
}
