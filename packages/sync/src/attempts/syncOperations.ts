/*
 * Gives repeated tries of one thing a shared id and a rising number, held in memory only. `join`
 * opens a try under its key, and `end` either drops the operation or notes when it paused, which
 * decides whether the next `join` goes on with it.
 */
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { randomUUID } from 'node:crypto';
import type { BindingKey } from '../records.ts';
import type { AttemptOutcome } from './syncEvents.ts';

const operationIdleMs = 1_800_000;
const mostOperations = 100;
const isOver: AttemptOutcome[] = ['published', 'conflict_saved', 'installed', 'no_op', 'cancelled'];

interface Operation {
  id: string;
  attempts: number;
  endedAt: Epoch | null;
}

/** `target`: the version that it is about, where that is known. */
export const operationKey = ({ account, backend, projectPath }: BindingKey, step: string, target = ''): string =>
  [backend, account, projectPath, step, target].join('\0');

/** Tries of one thing have one id in the reports, as long as they follow each other. */
export function syncOperations() {
  const operations = new Map<string, Operation>();
  return {
    join(key: string, now: Epoch): { sync_operation_id: string; attempt_number: number } {
      const known = operations.get(key);
      // A try that has not ended is joined however old it is; an ended one for 30 minutes, the
      // last millisecond included.
      const goesOn = known && (known.endedAt === null || now - known.endedAt <= operationIdleMs);
      const operation = goesOn ? known : { id: randomUUID(), attempts: 0, endedAt: null };
      operation.attempts++;
      operation.endedAt = null;
      // Taking the key out first puts it last in the map, so the one dropped beyond 100 is the one
      // joined longest ago.
      operations.delete(key);
      operations.set(key, operation);
      if (operations.size > mostOperations) operations.delete(operations.keys().next().value!);
      return { sync_operation_id: operation.id, attempt_number: operation.attempts };
    },
    end(key: string, outcome: AttemptOutcome, now: Epoch): void {
      const operation = operations.get(key);
      // After `failed`, `offline` or `pending` the id stays for another try.
      if (isOver.includes(outcome)) operations.delete(key);
      else if (operation) operation.endedAt = now;
    },
  };
}

export type SyncOperations = ReturnType<typeof syncOperations>;
