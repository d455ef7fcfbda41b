import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { ownerIn } from '../client/failureWords.ts';
import { ReviewFailed } from '../client/reviewFailed.ts';

/** Whoever gives the account access meanwhile is not waited for longer than this. */
const keptMs = 60_000;

/** Why an account could not share a project that has no page here. Nothing else remembers it: there is no record to read. */
export function createRefusedShares() {
  const kept = new Map<string, { failure: ReviewFailed; since: number }>();
  return {
    async keep<Result>(project: Folder, share: () => Promise<Result>): Promise<Result> {
      const key = pathKey(project);
      kept.delete(key);
      return share().catch((failure: unknown) => {
        if (isOfAccount(failure)) kept.set(key, { failure, since: Date.now() });
        throw failure;
      });
    },
    /** Throws it again. */
    tell(project: Folder): void {
      const found = kept.get(pathKey(project));
      if (found && Date.now() - found.since < keptMs) throw found.failure;
    },
    /** Somebody else is signed in. */
    forget: () => kept.clear(),
  };
}

const isOfAccount = (failure: unknown): failure is ReviewFailed =>
  failure instanceof ReviewFailed && (failure.reason === 'no_access' || ownerIn(failure.reason) !== undefined);
