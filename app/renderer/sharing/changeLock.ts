/**
 * Changes of one share page run one after another, and what was read of it before or during a change is not kept: it
 * may tell the state of before.
 */
export function createChangeLock() {
  let age = 0;
  let changing = 0;
  let last: Promise<unknown> = Promise.resolve();
  return {
    /** Answers whether what is read from now on still holds. */
    read(): () => boolean {
      const begun = age;
      return () => changing === 0 && begun === age;
    },
    invalidate() {
      age++;
    },
    mutate<Answer>(change: () => Promise<Answer>): Promise<Answer> {
      const turn = last.then(async () => {
        changing++;
        try {
          return await change();
        } finally {
          changing--;
          age++;
        }
      });
      last = turn.catch(() => undefined);
      return turn;
    },
  };
}
