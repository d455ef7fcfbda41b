import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { listBridgeMethods } from '@vantora/studio-contracts/bridge/desktop.ts';
import { bridgeTable, surfaceTable } from '@vantora/studio-contracts/bridge/table.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { inIpc } from '@vantora/system/reports/inIpc.ts';

/** What happened to a call, for usage figures. `detail`: the sentence of a refusal. */
export interface CallReport {
  channel: string;
  outcome: 'resolved' | 'rejected';
  durationMs: number;
  detail?: string;
}

// oxlint-disable-next-line typescript/no-explicit-any -- the tables' own types check each handler
type Handler = (event: CallEvent, ...args: any[]) => unknown;

export interface RegistryParts {
  log: (line: string) => void;
  /** Called before each handler; a wait holds the call back, and its failure does not fail it. */
  checkedFirst?: (args: unknown[]) => Promise<unknown> | undefined;
  report?: (report: CallReport) => void;
}

const methods = new Map(listBridgeMethods({ ...bridgeTable, ...surfaceTable }).map((method) => [method.channel, method]));

const unexpected = 'The app hit an unexpected error. Try again; if it stays, start the app anew.';

/** The two names by which a page knows that the words are for the person. */
const namesForPages = new Set(['Refusal', 'NotAnswering']);

function refusalSentence(result: unknown): string | undefined {
  const sentence = typeof result === 'object' && result !== null && 'refusal' in result ? result.refusal : undefined;
  return typeof sentence === 'string' ? sentence : undefined;
}

/** Every call of every page comes through here, whichever bridge brought it. */
export function createRegistry({ log, checkedFirst, report = () => undefined }: RegistryParts) {
  const handlers = new Map<string, Handler>();

  /** Words meant for the person pass; anything else would show them a program's inside, so it goes to the log alone. */
  function forPage(channel: string, failure: unknown): Error {
    if (failure instanceof Refusal || (failure instanceof Error && namesForPages.has(failure.name))) return failure;
    log(`[ipc] ${channel} failed: ${failure instanceof Error ? (failure.stack ?? failure.message) : String(failure)}`);
    return new Error(unexpected);
  }

  function wrap(channel: string, handler: Handler): Handler {
    return async (event, ...args) => {
      const began = performance.now();
      const tell = (outcome: CallReport['outcome'], detail?: string) => {
        const durationMs = Math.max(0, Math.round(performance.now() - began));
        try {
          report({ channel, outcome, durationMs, ...(detail !== undefined && { detail }) });
        } catch (failure) {
          log(`[ipc] ${channel} could not be reported: ${String(failure)}`);
        }
      };
      try {
        await checkedFirst?.(args)?.catch(() => undefined);
        const result = await inIpc(channel, async () => handler(event, ...args));
        tell('resolved', refusalSentence(result));
        return result;
      } catch (failure) {
        tell('rejected', failure instanceof Refusal ? failure.message : undefined);
        throw forPage(channel, failure);
      }
    };
  }

  return {
    /** One area's handlers: `Handlers<typeof projectsBridge>`. */
    add(table: object): Record<string, Handler> {
      const added: Record<string, Handler> = {};
      for (const [channel, handler] of Object.entries(table) as [string, Handler][]) {
        if (!methods.has(channel)) throw new Error(`No bridge table lists "${channel}".`);
        if (handlers.has(channel)) throw new Error(`"${channel}" has two handlers.`);
        handlers.set(channel, (added[channel] = wrap(channel, handler)));
      }
      return added;
    },
    find: (channel: string): Handler | undefined => handlers.get(channel),
    isForTabs: (channel: string): boolean => methods.get(channel)?.tab ?? false,
  };
}

export type Registry = ReturnType<typeof createRegistry>;
