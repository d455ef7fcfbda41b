/*
 * Keeps two caches in front of the service, one for the limits of a workspace and one for the list
 * of workspaces. The `limits` and `spaces` calls may ask the service; `pushLimits` and
 * `knownSpaces` only look at the last answer, however old, and have nothing until a read has
 * succeeded. `signedInSpace` then picks from such a list.
 */
import { accessAs, createCompositionApi } from '../api/compositionApi.ts';
import { SyncApiError, toldRefusal } from '../api/syncApiError.ts';
import type { SyncLimits } from '../api/wire.ts';
import type { BindingKey, PushLimits } from '../records.ts';
import type { Workspace } from '@vantora/projects/workspaces/choosePlacement.ts';
import { createReadCache } from './readCache.ts';
import type { SyncHost } from './syncHost.ts';

const [keptMs, keptAfterFailureMs] = [300_000, 30_000];

/** What a workspace allows, and which workspaces there are: asked for often, and changed seldom. */
export function createServiceReads({ access, who, workspaces }: Pick<SyncHost, 'access' | 'who' | 'workspaces'>) {
  // Null is what a failed read of limits gives; it is kept for 30 s, any other answer for 300 s.
  const keep = (answer: unknown) => (answer === null ? keptAfterFailureMs : keptMs);
  const limits = createReadCache<SyncLimits | null>(keep);
  const spaces = createReadCache<Workspace[] | null>(keep);
  const idOf = ({ account, backend }: BindingKey, space: string) => [backend, account, space].join('\0');

  async function readLimits(key: BindingKey, space: string): Promise<SyncLimits | null> {
    try {
      return await createCompositionApi({ access: accessAs(access, key) }).syncLimits(space);
    } catch (failure) {
      // Only refusals of the service become null; any other error goes on to whoever asked.
      if (!(failure instanceof SyncApiError)) throw failure;
      if (failure.kind !== 'offline') console.warn('[sync] limits refused:', toldRefusal(failure));
      return null;
    }
  }

  return {
    limits: (key: BindingKey, space: string) => limits.read(idOf(key, space), () => readLimits(key, space)),
    /** Of one project, as far as they are known. */
    pushLimits: (key: BindingKey, space: string): PushLimits | undefined => limits.known(idOf(key, space))?.push,
    forgetLimits: (key: BindingKey, space: string) => limits.forget(idOf(key, space)),
    spaces: () => spaces.read(who() ?? '', workspaces),
    knownSpaces: () => spaces.known(who() ?? '') ?? null,
    /** Something about them has changed. */
    forgetSpaces: () => spaces.clear(),
  };
}

/** The one that a project goes to when it is synced for the first time. */
export function signedInSpace(spaces: readonly Workspace[]): Workspace | null {
  const bound = spaces.find((space) => space.bound);
  if (bound) return bound;
  // Without a bound workspace, a single usable one is taken. With several, the personal one is
  // taken only if all are usable: 3 of 3 gives the personal one, 2 of 3 gives null.
  const usable = spaces.filter((space) => space.can_create_review);
  if (usable.length === 1) return usable[0]!;
  return (usable.length === spaces.length && spaces.find(({ kind }) => kind === 'personal')) || null;
}
