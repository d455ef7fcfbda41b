import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';

/** Pictures, films and sounds of the film in its order, then its fonts, then what it does not use, the latest first. */
function placeOf({ usedCount, kind }: ListedMedia): number {
  return usedCount === 0 ? 2 : kind === 'font' ? 1 : 0;
}

export async function listProjectMedia(projectId: string): Promise<ListedMedia[]> {
  const project = await desktop.projects.pathOfId(projectId);
  const listed = project === null ? [] : await desktop.media.list(project);
  return listed.toSorted(
    (one, other) => placeOf(one) - placeOf(other) || (one.usedCount === 0 ? other.modifiedAtMs - one.modifiedAtMs : 0),
  );
}
