/*
 * Gathers what a chat prompt can mention, in the shape the "@" completion takes. Project media is
 * loaded asynchronously, while other films come from the recent projects at hand.
 */
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { recentProjects } from '../../frame/project/recentProjects.ts';
import { listProjectMedia } from '../../media/projectMedia.ts';
import type { Mention } from './mentionMenu.ts';

const kindWords: Record<MediaKind, string> = {
  video: 'Video',
  image: 'Picture',
  audio: 'Sound',
  font: 'Font',
  other: 'File',
};

/** The person's other films: an agent may look at them, and changes nothing there. */
export function projectMentions(except?: string): Mention[] {
  // Leaves out the project given as the exception and those whose folder is gone; without an
  // argument no project is excepted.
  return recentProjects()
    .filter(({ folderGone, id }) => id !== except && !folderGone)
    .map(({ name, path }) => ({ name, kind: 'Film', reference: { t: 'project', path, name } }));
}

/** The project's media first, then other films. */
export async function chatMentions(projectId: string): Promise<Mention[]> {
  // Missing files are dropped first. If the listing fails, the rejection passes on to the caller
  // and no films are returned either.
  const files = (await listProjectMedia(projectId)).filter(({ missing }) => !missing);
  const media = files.map(({ kind, name, path }): Mention => ({
    name,
    kind: kindWords[kind],
    reference: { t: 'file', path, name, kind },
  }));
  return [...media, ...projectMentions(projectId)];
}
