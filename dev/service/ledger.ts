export interface Charge {
  /** The caller's idempotency key. */
  key: string;
  accountId: string;
  /** What was bought: the route. */
  item: string;
  usd: number;
  at: number;
  /** How often the same key came in. */
  asked: number;
}

/** Remembers what was charged. A key is charged once, however often it comes in. */
export function createLedger() {
  const charges = new Map<string, Charge>();
  const answers = new Map<string, unknown>();

  const idOf = ({ accountId, item, key }: Pick<Charge, 'accountId' | 'item' | 'key'>) =>
    JSON.stringify([accountId, item, key]);

  return {
    find: (charge: Pick<Charge, 'accountId' | 'item' | 'key'>) => charges.get(idOf(charge)),
    /** Answers what `make` answered the first time the account used this key. */
    async buy<Answer>(charge: Omit<Charge, 'at' | 'asked'>, make: () => Promise<Answer> | Answer): Promise<Answer> {
      const id = idOf(charge);
      const known = charges.get(id);
      if (known) known.asked += 1;
      else {
        charges.set(id, { ...charge, at: Date.now(), asked: 1 });
        answers.set(id, make());
      }
      return (await answers.get(id)) as Answer;
    },
    /** As if it had been bought then. */
    note: (charge: Omit<Charge, 'asked'>) => void charges.set(idOf(charge), { ...charge, asked: 1 }),
    list: () => [...charges.values()].toSorted((one, other) => one.at - other.at),
    spentBy: (accountId: string) =>
      [...charges.values()].reduce((sum, charge) => sum + (charge.accountId === accountId ? charge.usd : 0), 0),
    clear() {
      charges.clear();
      answers.clear();
    },
  };
}
