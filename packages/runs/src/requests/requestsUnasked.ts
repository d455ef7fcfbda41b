import type { JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import type { Fields } from '@vantora/agents/parsers/parser.ts';
import { createHash } from 'node:crypto';

import type { JobTable } from '../jobTable.ts';

interface UnaskedParts {
  file: string;
  /** Who is signed in; null for nobody. */
  account: () => Promise<string | null>;
  table: Pick<JobTable, 'address' | 'addressAll'>;
}

/** Whether what connected apps ask for runs at once. The yes is one person's: it does not count for the next. */
export function createRequestsUnasked({ file, account, table }: UnaskedParts) {
  let saved: Promise<Fields | undefined> | undefined;

  async function owner(): Promise<string | undefined> {
    const id = await account();
    return id === null ? undefined : createHash('sha256').update(id).digest('hex');
  }

  async function isOn(): Promise<boolean> {
    const [read, now] = await Promise.all([(saved ??= readKept(file, {}).catch(() => undefined)), owner()]);
    return now !== undefined && read?.on === true && read.owner === now;
  }

  return {
    isOn,
    /** Answers how it stands afterwards. */
    async choose(on: unknown, confirm: () => Promise<boolean>): Promise<boolean> {
      if (typeof on !== 'boolean') throw new Refusal('Choose on or off.');
      const choice = { on, owner: await owner() };
      if (on && !choice.owner) throw new Refusal("Sign in to run connected agents' requests without asking.");
      if (on && !(await isOn()) && !(await confirm())) return false;
      await writeKept(file, choice, { mode: 0o600 }).catch((cause: unknown) => {
        throw new Refusal('Could not save this setting. Try again.', { cause });
      });
      saved = Promise.resolve(choice);
      if (await isOn()) table.addressAll();
      return isOn();
    },
    /** Hears of every change of a job. */
    async follow({ id, status }: JobFacts): Promise<void> {
      if (status === 'waiting' && (await isOn())) table.address(id);
    },
  };
}
