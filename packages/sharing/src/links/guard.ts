/*
 * Runs review calls behind a switch and throws what goes wrong on as a `Refusal` with a sentence
 * for the person. `guarded` also writes down the failure under the project's path key and clears
 * it when a later call succeeds, so `issue` and `refusal` can answer at once without asking the
 * service. `withFallback` belongs to no project and leaves both maps alone.
 */
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { moveFailureText, ownerIn } from '../client/failureWords.ts';
import { ReviewFailed } from '../client/reviewFailed.ts';

export type Issue = { reason: string; [detail: string]: unknown };

export const reviewOff = () => new Refusal("Sharing for review isn't turned on.");

/** Puts failures of review calls into the person's words, and remembers for each project why the last one failed. */
export function createReviewGuard({ isOn }: { isOn: () => Promise<boolean> }) {
  const issues = new Map<string, Issue>();
  const refusals = new Map<string, { owner: string | null }>();

  function remember(project: Folder, failure: unknown) {
    const key = pathKey(project);
    // A failure that is no `ReviewFailed` ends here: the refusal is gone, but an issue from an
    // earlier call stays.
    refusals.delete(key);
    if (!(failure instanceof ReviewFailed)) return;
    const { details, reason } = failure;
    // `reason` comes last, so a detail of the same name cannot replace it.
    issues.set(key, { ...details, reason });
    const owner = ownerIn(reason);
    // An owner of null stands for a refusal whose owner is not known, as with 'no_access'.
    if (owner !== undefined || reason === 'no_access') refusals.set(key, { owner: owner ?? null });
  }

  return {
    issue: (project: Folder) => issues.get(pathKey(project)) ?? null,
    refusal: (project: Folder) => refusals.get(pathKey(project)) ?? null,
    async guarded<Result>(project: Folder | null, work: () => Promise<Result>): Promise<Result> {
      // Outside the `try`, so a switched-off review is neither logged nor remembered.
      if (!(await isOn())) throw reviewOff();
      try {
        const result = await work();
        if (project !== null) for (const kept of [issues, refusals]) kept.delete(pathKey(project));
        return result;
      } catch (failure) {
        tell(failure);
        if (project !== null) remember(project, failure);
        throw new Refusal(moveFailureText(failure), { cause: failure });
      }
    },
    /** For lists, where the page has a sentence of its own for what the service does not explain. */
    async withFallback<Result>(fallback: string, work: () => Promise<Result>): Promise<Result> {
      if (!(await isOn())) throw reviewOff();
      return work().catch((failure: unknown) => {
        tell(failure);
        throw new Refusal(moveFailureText(failure, fallback), { cause: failure });
      });
    },
  };
}

/** What the person refused is no failure. */
function tell(failure: unknown): void {
  if (!isRefusal(failure))
    console.warn('[review] failed:', failure instanceof ReviewFailed ? failure.message : failure);
}
