import { creditsLeftWords } from '@vantora/studio-contracts/making/creditsLeftWords.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';

const freshMs = 60_000;
const longestWaitMs = 1500;

/**
 * One sentence for agents on what the person's plan has left. A request is never held up for it: what is read too late
 * serves the next one.
 */
export function createCreditsLine(readLeft: () => Promise<number | null>, now: () => Epoch = Date.now) {
  let isSignedIn = false;
  let known: { at: Epoch; left: number | null } | undefined;
  let reading: Promise<void> | undefined;

  function read(): Promise<void> {
    if (reading) return reading;
    const at = now();
    const mine = readLeft()
      .catch(() => null)
      .then((left) => {
        // A balance never crosses accounts.
        if (reading !== mine) return;
        known = { at, left };
        reading = undefined;
      });
    return (reading = mine);
  }

  return {
    /** Each change of the account. */
    account(signedIn: boolean): void {
      isSignedIn = signedIn;
      known = reading = undefined;
      if (signedIn) void read();
    },
    async line(waitMs = longestWaitMs): Promise<string | null> {
      if (!isSignedIn) return null;
      if (!known || now() - known.at >= freshMs) await answerWithin(read(), waitMs);
      return typeof known?.left === 'number' ? creditsLeftWords(known.left) : null;
    },
  };
}
