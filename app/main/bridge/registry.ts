import { listBridgeMethods } from '@vantora/studio-contracts/bridge/desktop.ts';
import { bridgeTable, surfaceTable } from '@vantora/studio-contracts/bridge/table.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { BridgeHandler } from '@vantora/shell/types.ts';
import { diskRefusal } from '@vantora/system/files/diskRefusal.ts';
import { inIpc } from '@vantora/system/reports/inIpc.ts';
import { markedReason } from '@vantora/system/reports/markFailure.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { ReportFields } from '@vantora/system/reports/record.ts';
import { currentApiOperation, withApiOperation } from '@vantora/system/reports/withApiOperation.ts';

/** How a call went, for usage figures. `detail`: the sentence of a returned refusal, or the marked reason of a failure. */
export interface CallReport {
  channel: string;
  outcome: 'resolved' | 'rejected';
  durationMs: number;
  detail?: string;
  /** How long its steps took, and the like. */
  fields: ReportFields;
  /** What was asked and answered, for whoever counts kinds of it; these are the person's, and go into no report. */
  args: readonly unknown[];
  result?: unknown;
}

const methods = new Map(
  listBridgeMethods({ ...bridgeTable, ...surfaceTable }).map((method) => [method.channel, method]),
);

/** Words meant for the person keep these names, by which pages know them; of any other failure the message alone passes. */
function forPage(thrown: unknown): unknown {
  const failure = diskRefusal(thrown);
  const isForPerson =
    failure instanceof Refusal || (failure instanceof Error && ['Refusal', 'NotAnswering'].includes(failure.name));
  return isForPerson ? failure : new Error(failure instanceof Error ? failure.message : String(failure));
}

function refusalOf(result: unknown): string | undefined {
  const sentence = typeof result === 'object' && result !== null && 'refusal' in result ? result.refusal : undefined;
  return typeof sentence === 'string' ? sentence : undefined;
}

/**
 * Every call of every page comes through here, whichever bridge brought it. `arrive` brings the concern that a channel
 * belongs to, if it is still to come.
 */
export function createRegistry({ arrive }: { arrive?: (channel: string) => Promise<void> } = {}) {
  const handlers = new Map<string, BridgeHandler>();
  /** Channels that nobody served as the pages opened, and their handlers once they have come. */
  const later = new Map<string, BridgeHandler>();
  const reporters: ((report: CallReport) => void)[] = [];

  function wrap(channel: string, handler: BridgeHandler): BridgeHandler {
    return async (event, ...args) => {
      const began = performance.now();
      let fields: ReportFields = {};
      const handle = () => {
        ({ fields } = currentApiOperation()!);
        return handler(event, ...args);
      };
      await arrive?.(channel);
      const report = (outcome: CallReport['outcome'], detail: string | undefined, result?: unknown) => {
        const durationMs = Math.round(performance.now() - began);
        for (const hear of reporters)
          try {
            hear({ channel, outcome, durationMs, fields, args, result, ...(detail !== undefined && { detail }) });
          } catch (failure) {
            noteError(failure, 'callReport'); // what is noted of a call never changes its answer
          }
      };
      try {
        const result: unknown = await inIpc(channel, () => withApiOperation(channel, handle));
        report('resolved', refusalOf(result), result);
        return result;
      } catch (failure) {
        report('rejected', markedReason(failure));
        throw forPage(failure);
      }
    };
  }

  return {
    /** One area's handlers; answers them as both bridges serve them. */
    add(table: object): Record<string, BridgeHandler> {
      const added: Record<string, BridgeHandler> = {};
      for (const [channel, handler] of Object.entries(table) as [string, BridgeHandler][]) {
        if (!methods.has(channel)) throw new Error(`No bridge table lists "${channel}".`);
        if (later.get(channel) === refuseMissing) {
          later.set(channel, handler);
          continue;
        }
        if (handlers.has(channel)) throw new Error(`"${channel}" has two handlers.`);
        handlers.set(channel, (added[channel] = wrap(channel, handler)));
      }
      return added;
    },
    /** For channels that the table lists and nobody serves yet. Where nobody ever does, pages hear it in a sentence. */
    addMissing(): Record<string, BridgeHandler> {
      const missing = [...methods.values()].filter(({ channel, kind }) => kind !== 'event' && !handlers.has(channel));
      const added = missing.map(({ channel }): [string, BridgeHandler] => [
        channel,
        (event, ...args) => later.get(channel)!(event, ...args),
      ]);
      const served = this.add(Object.fromEntries(added));
      for (const [channel] of added) later.set(channel, refuseMissing);
      return served;
    },
    find: (channel: string): BridgeHandler | undefined => handlers.get(channel),
    isForTabs: (channel: string): boolean => methods.get(channel)?.tab ?? false,
    onCall: (hear: (report: CallReport) => void) => void reporters.push(hear),
  };
}

function refuseMissing(): never {
  throw new Refusal('This version of Vantora cannot do that.');
}

export type Registry = ReturnType<typeof createRegistry>;
