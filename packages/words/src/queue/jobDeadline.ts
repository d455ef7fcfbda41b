import type { TranscriptFailure } from '@vantora/studio-contracts/words/transcriptList.ts';

/** Work that does not end when it is told to is left to itself. */
const graceMs = 5000;

/** Gives work up after its time, and knows how far it had come. */
export function jobDeadline(limitMs: number, stop: AbortController) {
  let stage = 'payer';
  let isOver = false;
  let giveUp = () => {};
  const left = new Promise<undefined>((settle) => (giveUp = () => settle(undefined)));
  let grace: NodeJS.Timeout | undefined;
  const limit = setTimeout(() => {
    isOver = true;
    stop.abort();
    grace = setTimeout(giveUp, graceMs);
  }, limitMs);

  return {
    at: (reached: string) => void (stage = reached),
    async race<Result>(work: Promise<Result>): Promise<Result | TranscriptFailure | undefined> {
      const quiet = work.catch((failure: unknown) => {
        if (!isOver) throw failure;
        return undefined;
      });
      const result = await Promise.race([quiet, left]);
      if (!isOver) return result;
      const reason = 'Transcription took too long. Try again.';
      return { code: 'failed', reason, retry: false, cause: 'timeout', stage };
    },
    clear() {
      clearTimeout(limit);
      clearTimeout(grace);
    },
  };
}
