import { Refusal } from '@vantora/studio-contracts/refusal.ts';

/**
 * Keeps a dictation with the account that began it: an answer that comes after a sign-out, or for another account, is
 * never used.
 */
export function signinFence(who: () => string | undefined, signal: AbortSignal) {
  const began = who();
  const current = () => {
    signal.throwIfAborted();
    if (who() !== began) throw new Refusal('Sign in changed. Record again with your current account.');
  };
  return {
    current,
    async fenced<Result>(work: () => Promise<Result>): Promise<Result> {
      current();
      const result = await work().catch((failure: unknown) => {
        signal.throwIfAborted();
        throw failure;
      });
      current();
      return result;
    },
  };
}
