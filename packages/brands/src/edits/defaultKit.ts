/*
 * Sets the workspace's default kit and remembers which one it is. Reads are answered from memory
 * for a minute, and a service out of reach is not asked again for a short while; both memories
 * count only for the sign-in they were made under. Pinning and listing feed the same memory, and a
 * counter of pins decides whether an answer that was under way is still fresh enough to keep.
 */
import { z } from 'zod';
import { BrandApiError, hasCode } from '../client/brandApiError.ts';
import type { BrandCall } from '../client/brandCall.ts';
import type { KitList } from '../client/kitShape.ts';

const keptMs = 60_000;
/** So long nobody asks a service again that was out of reach. */
const offlineMs = 15_000;

export type DefaultAnswer =
  | { at: 'picked'; kitId: string }
  | { at: 'refused'; why: 'not-openable' | 'not-manager' | 'removed' }
  | { at: 'conflict' }
  | { at: 'failed'; message: string };

const set = z.object({ default_brand_kit_id: z.string() });

export async function setDefaultKit(call: BrandCall, kitId: string): Promise<DefaultAnswer> {
  try {
    const { default_brand_kit_id: id } = await call(set, 'PUT', '/v1/workspace/default-brand-kit', {
      brand_kit_id: kitId,
    });
    return { at: 'picked', kitId: id };
  } catch (failure) {
    if (hasCode(failure, 'brand_kit_not_found')) return { at: 'refused', why: 'not-openable' };
    if (hasCode(failure, 'not_workspace_manager')) return { at: 'refused', why: 'not-manager' };
    if (hasCode(failure, 'workspace_default_brand_kit_atom_removed')) return { at: 'refused', why: 'removed' };
    if (hasCode(failure, 'workspace_default_brand_kit_conflict')) return { at: 'conflict' };
    return { at: 'failed', message: (failure as Error).message };
  }
}

interface DefaultKitParts {
  signInNow: () => unknown;
  list: () => Promise<KitList>;
  set: (kitId: string) => Promise<DefaultAnswer>;
  now?: () => number;
}

/** The workspace's own kit, which every request asks for. What is pinned meanwhile counts, not what a slow read says. */
export function createDefaultKit({ list, now = Date.now, set, signInNow }: DefaultKitParts) {
  let known: { signIn: unknown; id: string | null; at: number } | undefined;
  let offline: { signIn: unknown; failure: BrandApiError; at: number } | undefined;
  // Goes up twice for each pin, before and after the request. A read that spans either step finds
  // another number than it began with.
  let pins = 0;
  /** Deleted while the app runs; lists may still name them. */
  const forgotten = new Set<string>();
  const unlessForgotten = (id: string | null) => (id !== null && forgotten.has(id) ? null : id);

  function keep(signIn: unknown, id: string | null, before: number) {
    // An answer is dropped if a pin began or ended since it was asked for, or if somebody else is
    // signed in by now.
    if (pins === before && signIn === signInNow()) known = { signIn, id, at: now() };
  }

  return {
    async read(): Promise<string | null> {
      const signIn = signInNow();
      if (signIn === undefined || signIn === null) return null;
      if (known?.signIn === signIn && now() - known.at < keptMs) return unlessForgotten(known.id);
      if (offline?.signIn === signIn && now() - offline.at < offlineMs) throw offline.failure;
      const before = pins;
      const { pinned_brand_kit_id: id } = await list().catch((failure: unknown) => {
        // Only status 0 counts as out of reach. Other failures are thrown but not remembered, so
        // the next read asks again.
        if (failure instanceof BrandApiError && failure.status === 0) offline = { signIn, failure, at: now() };
        throw failure;
      });
      keep(signIn, id, before);
      // When a pin came between, what it left in memory for this sign-in wins over the slower
      // list; without such a memory the list's answer is used.
      return unlessForgotten(pins !== before && known?.signIn === signIn ? known.id : id);
    },
    /** What a list that was read for something else tells. `asked`: the answer of `reading` as it was asked for. */
    listed(answer: KitList, asked: { signIn: unknown; pins: number }): KitList {
      keep(asked.signIn, answer.pinned_brand_kit_id, asked.pins);
      return { ...answer, pinned_brand_kit_id: unlessForgotten(answer.pinned_brand_kit_id) };
    },
    // Call this before fetching the list and hand the result to `listed`; taken afterwards, it
    // would hide a pin made during the fetch.
    reading: () => ({ signIn: signInNow(), pins }),
    async pin(kitId: string): Promise<DefaultAnswer> {
      const signIn = signInNow();
      pins++;
      const answer = await set(kitId);
      // Kept under the sign-in from before the request, so after a change of person no read will
      // match it.
      if (answer.at === 'picked') known = { signIn, id: answer.kitId, at: now() };
      // A read begun during the request holds 1 while this makes it 2, so its perhaps older answer
      // cannot replace the pinned kit.
      pins++;
      return answer;
    },
    forget(kitId: string): void {
      forgotten.add(kitId);
      if (known?.id === kitId) known = undefined;
    },
  };
}
