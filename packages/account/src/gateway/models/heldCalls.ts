import { contentHash } from '@vantora/system/files/contentVersion.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import type { ModelApi, ModelCall } from './modelApis.ts';

interface HeldCall {
  id: string;
  hashes: string[];
  at: Epoch;
}

/** Headers of the service: what it can do, the call that it holds, and the one that a shorter call goes on with. */
export const featuresHeader = 'x-vantora-features';
export const heldHeader = 'x-vantora-held-call';

const mostHeld = 4;
const keptMs = 30 * 60_000;

/**
 * An agent sends its whole conversation with each call. What the service still holds of it is named and not sent again.
 * `caller`: whose conversation it is.
 */
export function createHeldCalls() {
  let held = new WeakMap<object, HeldCall[]>();

  return {
    forget: (caller: object) => void held.delete(caller),
    /** Another account pays, and the service holds nothing for it. */
    forgetAll: () => void (held = new WeakMap()),
    /** Nothing while the service holds no beginning of the call. */
    shorten(caller: object, api: ModelApi, call: ModelCall) {
      const ofPayer = held;
      const { [api.list]: list, ...others } = call;
      const parts = Array.isArray(list) ? (list as unknown[]) : [];
      const hashes = [others, ...parts].map((part) => contentHash(JSON.stringify(part)));
      const known = (held.get(caller) ?? []).find(
        (one) => Date.now() - one.at < keptMs && one.hashes.every((hash, at) => hash === hashes[at]),
      );
      return {
        ...(known && { short: { base: known.id, [api.list]: parts.slice(known.hashes.length - 1) } }),
        /** The service holds this call now. */
        keep(id: string) {
          const before = (ofPayer.get(caller) ?? []).filter((one) => one.id !== id);
          ofPayer.set(caller, [{ id, hashes, at: Date.now() }, ...before].slice(0, mostHeld));
        },
      };
    },
  };
}
