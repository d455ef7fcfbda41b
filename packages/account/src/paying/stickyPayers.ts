import type { Epoch } from '@vantora/studio-contracts/units.ts';
import type { PaidBy } from './payer.ts';

interface Sent {
  by: PaidBy;
  /** The key that went out: another than the asked one where the payer has changed on the way. */
  wire: string;
  until: Epoch;
}

/** The service knows a key for so long. */
const keptMs = 24 * 60 * 60_000;

/** Who was asked to pay for what: whoever sends a request again in this launch asks the same, with the same key. */
export function stickyPayers(now: () => Epoch = Date.now) {
  const sent = new Map<string, Sent>();
  const idOf = (route: string, key: string) => `${route} ${key}`;
  return {
    held(route: string, key: string): Sent | undefined {
      const known = sent.get(idOf(route, key));
      return known && known.until > now() ? known : undefined;
    },
    /** Answers how to take it back, for a request that the service has turned away. */
    remember(route: string, key: string, by: PaidBy, wire = key): () => void {
      for (const [id, { until }] of sent) if (until <= now()) sent.delete(id);
      const ids = key ? [...new Set([idOf(route, key), idOf(route, wire)])] : [];
      const before = ids.map((id) => sent.get(id));
      const known = before.find((one) => one?.wire === wire);
      const entry = { by, wire, until: known?.until ?? now() + keptMs };
      for (const id of ids) sent.set(id, entry);
      return () => {
        for (const [at, id] of ids.entries()) {
          if (sent.get(id) !== entry) continue;
          if (before[at]) sent.set(id, before[at]);
          else sent.delete(id);
        }
      };
    },
  };
}
