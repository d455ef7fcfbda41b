/*
 * Asks the service what the signed-in account may do and keeps the answer for five minutes per
 * account. Callers within that time share one promise, so simultaneous questions make one request.
 */
import type { ReviewClient } from '@vantora/sharing/client/reviewClient.ts';

const keptMs = 5 * 60_000;

interface AccessParts {
  client: Pick<ReviewClient, 'access'>;
  /** Nothing while nobody is signed in. */
  owner: () => Promise<string | null | undefined>;
}

/** What the maker's services let this account do. Where they do not say, nothing is offered. */
export function createReviewAccess({ client, owner }: AccessParts) {
  const nothing = { review: false, project_files: false };
  let kept: { owner: string; until: number; read: Promise<typeof nothing> } | undefined;

  async function now() {
    const asking = await owner();
    if (!asking) return nothing;
    // Another account or an expired time starts a new read. `forget` has the same effect, as
    // `kept` is then undefined.
    if (kept?.owner !== asking || Date.now() > kept.until) {
      const mine = {
        owner: asking,
        until: Date.now() + keptMs,
        read: client.access().catch((failure: unknown) => {
          console.warn('[review] what the account may do is not known:', (failure as Error).message);
          // An old read may fail after a newer one has replaced it, and must not clear that one.
          // Once cleared, the next call asks again.
          if (kept === mine) kept = undefined;
          return nothing;
        }),
      };
      kept = mine;
    }
    return kept.read;
  }

  return {
    enabled: async () => (await now()).review,
    shareFiles: async () => {
      const { project_files, review } = await now();
      return review && project_files;
    },
    forget: () => void (kept = undefined),
  };
}
