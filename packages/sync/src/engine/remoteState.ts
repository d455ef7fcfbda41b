import type { SnapshotSummary } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { CompositionApi } from '../api/compositionApi.ts';
import { SyncApiError, toldRefusal } from '../api/syncApiError.ts';
import type { SyncUpload } from '../api/wire.ts';
import type { SeenInCloud, SyncBinding, SyncSnapshot } from '../records.ts';
import type { RemoteState } from '../status/composeStatus.ts';

const mostSavedHere = 20;
const mostTitles = 5;

interface Asked {
  api: CompositionApi;
  title: () => Promise<string>;
}

/** Makes sure that the project has its place in the cloud, under its title or the next one that is free. */
export async function ensureComposition(binding: SyncBinding, { api, title }: Asked): Promise<SyncBinding> {
  const { compositionId, etag, ownerSpaceId } = binding;
  if (binding.composition) {
    const answer = await api.getComposition(ownerSpaceId, compositionId, etag);
    return answer.at === 'unchanged' ? binding : { ...binding, composition: answer.composition, etag: answer.etag };
  }
  let wanted = await title();
  for (let tried = 1; ; tried++) {
    try {
      const { composition, etag: made } = await api.createComposition(ownerSpaceId, compositionId, wanted);
      return { ...binding, composition, etag: made };
    } catch (failure) {
      const free = failure instanceof SyncApiError && failure.details.taken?.suggested;
      if (!free || tried === mostTitles) throw failure;
      wanted = free;
    }
  }
}

/** What has become of the send that a binding has under way. */
export function applyUploadReceipt(binding: SyncBinding, { errorCode, result, status }: SyncUpload): SyncBinding {
  const { inflight } = binding;
  if (!inflight) return binding;
  if (status === 'failed' && errorCode === 'cancelled') return { ...binding, inflight: null };
  if (status !== 'completed') return binding;
  const { seen, ...rest } = { ...binding, inflight: null };
  if (result?.publicationOutcome === 'published') {
    const { manifest, manifestSha256 } = inflight;
    return { ...rest, base: { snapshotId: result.snapshotId, manifest, manifestSha256 } };
  }
  if (!result) return { ...rest, ...(seen && { seen }) };
  const openConflictIds = [...new Set([...(seen?.openConflictIds ?? []), result.snapshotId])];
  return {
    ...rest,
    ...(seen && { seen: { ...seen, openConflictIds, isBeingSaved: false } }),
    savedHere: [...new Set([...rest.savedHere, result.snapshotId])].slice(-mostSavedHere),
  };
}

/** As last asked. Without that: as when both sides agreed. */
export function rememberedState({ base, seen }: SyncBinding): RemoteState & { at: 'known' } {
  const latest = base && { id: base.snapshotId, createdBy: '', createdAt: '' };
  return { at: 'known', ...(seen ?? { latest, openConflictIds: [] }) };
}

/** Asks the service how a project stands. A refusal is an answer too; then the binding is as it was. */
export async function readRemoteState(
  binding: SyncBinding,
  asked: Asked,
): Promise<{ binding: SyncBinding; remote: RemoteState }> {
  try {
    const now = await readCloud(binding, asked);
    return { binding: now, remote: rememberedState(now) };
  } catch (failure) {
    if (!(failure instanceof SyncApiError)) throw failure;
    const { kind, details } = failure;
    if (kind === 'offline') return { binding, remote: { at: 'offline' } };
    console.warn('[sync] check refused:', toldRefusal(failure));
    const { code, retryAfterMs } = details;
    return { binding, remote: { at: 'refused', kind, code, retryAfterMs } };
  }
}

async function readCloud(before: SyncBinding, asked: Asked): Promise<SyncBinding> {
  const { api } = asked;
  const { compositionId: id, ownerSpaceId: space, inflight } = before;
  // First: what it has published meanwhile must not look like somebody else's version.
  const receipt = inflight?.uploadId ? await api.uploadStatus(space, id, inflight.uploadId) : null;
  const settled = receipt ? applyUploadReceipt(before, receipt) : before;
  const conflictsOf = async () => (await api.listSnapshots(space, id, { open: true })).items.map((one) => one.id);
  // A project that has no place there yet gets one before anything can be asked of it.
  const known = settled.composition ? conflictsOf() : undefined;
  known?.catch(() => undefined);
  const binding = await ensureComposition(settled, asked);
  const openConflictIds = await (known ?? conflictsOf());
  const seen: SeenInCloud = {
    ...(await latestOf(binding, api)),
    openConflictIds,
    isBeingSaved: receipt?.status === 'verifying',
  };
  return { ...binding, seen };
}

async function latestOf(
  { composition, compositionId, ownerSpaceId, seen }: SyncBinding,
  api: CompositionApi,
): Promise<Pick<SeenInCloud, 'latest' | 'latestSha256'>> {
  const latest = composition?.latestSnapshotId;
  if (!latest) return { latest: null };
  if (seen?.latest?.id === latest && seen.latestSha256) return { latest: seen.latest, latestSha256: seen.latestSha256 };
  const snapshot = await api.getSnapshot(ownerSpaceId, compositionId, latest);
  return { latest: summaryOf(snapshot), latestSha256: snapshot.manifestSha256 };
}

/** A version as pages know it. */
export const summaryOf = ({ createdAt, createdBy, createdByName, id, summary }: SyncSnapshot): SnapshotSummary => ({
  ...{ id, createdAt, createdBy },
  ...(createdByName && { createdByName }),
  ...(summary && { summary }),
});
