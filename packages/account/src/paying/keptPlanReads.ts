/*
 * Keeps the last plan read of each account in one JSON file, under the hash of its owner. A save
 * stamps the read with the time and turns its sets into arrays; a load checks that entry, rebuilds
 * the sets and gives nothing once a day has passed.
 */
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';
import type { PlanRead } from './choosePayer.ts';
import { hashOf } from './payer.ts';

const keptMs = 24 * 60 * 60_000;

const features = z.array(z.string()).transform((names): ReadonlySet<string> => new Set(names));
const read = z.object({
  at: z.number(),
  subscribed: z.boolean(),
  canPay: z.boolean(),
  spend: features,
  free: features,
  left: z.number(),
});
/**
 * Entries stay unchecked here, so a malformed one costs only its own account; a file that is no
 * object counts as empty.
 */
const file = z.record(z.string(), z.unknown()).catch({});

/** The last plan of each account, for launches that cannot ask. */
export function keptPlanReads(path: string, now: () => Epoch = Date.now) {
  const readAll = async () => file.parse(await readJsonOr(path, {}).catch(() => ({})));
  return {
    async load(owner: string): Promise<PlanRead | undefined> {
      const { data } = read.safeParse((await readAll())[hashOf(owner)]);
      // A clock set back gives a negative age, which is turned down like one of 24 hours or more.
      const age = data ? now() - data.at : -1;
      if (!data || age < 0 || age >= keptMs) return undefined;
      const { at: _, ...plan } = data;
      return plan;
    },
    /** Nobody waits for it, and nothing depends on it. */
    async save(owner: string, { free, spend, ...plan }: PlanRead): Promise<void> {
      const value = { at: now(), ...plan, spend: [...spend], free: [...free] };
      // Read again inside the lock, so that saves for two accounts keep each other's entries.
      await withFileLock(path, async () => writeJson(path, { ...(await readAll()), [hashOf(owner)]: value })).catch(
        (failure: unknown) => noteError(failure, 'planReadsKept'),
      );
    },
  };
}

export type KeptPlanReads = ReturnType<typeof keptPlanReads>;
