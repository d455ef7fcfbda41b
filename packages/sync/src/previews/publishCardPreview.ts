/*
 * Turns a project's poster into a small card picture, uploads it and attaches it to the snapshot
 * that the run has saved. `observePreview` reports a failure and throws it again; the last catch
 * swallows it, so the caller never sees it.
 */
import { accessAs } from '../api/compositionApi.ts';
import type { SyncHost } from '../engine/syncHost.ts';
import type { SyncRun } from '../engine/syncRun.ts';
import { cardPreviewImage, uploadCardPreview } from './cardPreview.ts';
import { observePreview } from './observePreview.ts';

/** Gives the version that was just sent the film's picture. Without one the card shows none. */
export async function publishCardPreview(
  { api, binding, key, tally }: SyncRun,
  { access, posterOf }: Pick<SyncHost, 'access' | 'posterOf'>,
): Promise<void> {
  const { base, compositionId, ownerSpaceId, projectPath, savedHere } = binding;
  // A published send is the new base; otherwise the newest conflict saved here is taken.
  const snapshot = tally.published === 'published' ? base?.snapshotId : savedHere.at(-1);
  if (snapshot === undefined) return;
  await observePreview('publish', async () => {
    const poster = await posterOf(projectPath);
    const image = poster && (await cardPreviewImage(poster.file, poster.editedAt));
    if (!image) return null;
    const upload = await uploadCardPreview(accessAs(access, key), ownerSpaceId, image);
    return api.publishPreview(ownerSpaceId, compositionId, snapshot, upload);
  }).catch(() => undefined);
}
