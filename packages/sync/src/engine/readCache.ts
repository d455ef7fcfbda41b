import type { Epoch } from '@vantora/studio-contracts/units.ts';

/**
 * Answers of the service that many ask for. Those who ask at once share one question, and an answer is kept for as long as
 * `keptMs` says.
 */
export function createReadCache<Answer>(keptMs: (answer: Answer) => number, now: () => Epoch = Date.now) {
  const kept = new Map<string, { answer: Answer; until: Epoch }>();
  const asking = new Map<string, Promise<Answer>>();
  let clears = 0;

  async function ask(id: string, question: () => Promise<Answer>): Promise<Answer> {
    for (;;) {
      const before = clears;
      const mine = asking.get(id);
      const answer = await question();
      if (before !== clears) continue; // for somebody else, or a state that is over
      if (asking.get(id) === mine) kept.set(id, { answer, until: now() + keptMs(answer) });
      return answer;
    }
  }

  return {
    async read(id: string, question: () => Promise<Answer>): Promise<Answer> {
      const known = kept.get(id);
      if (known && known.until > now()) return known.answer;
      const shared = asking.get(id);
      if (shared) return shared;
      let mine: Promise<Answer> | undefined;
      mine = Promise.resolve()
        .then(() => ask(id, question))
        .finally(() => asking.get(id) === mine && asking.delete(id));
      asking.set(id, mine);
      return mine;
    },
    /** As last answered, however long ago. */
    known: (id: string): Answer | undefined => kept.get(id)?.answer,
    /** An answer that is under way is not kept. */
    forget(id: string) {
      kept.delete(id);
      asking.delete(id);
    },
    clear() {
      kept.clear();
      clears++;
    },
  };
}
