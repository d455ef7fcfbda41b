import { noteError } from '@vantora/system/reports/noteError.ts';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Install, LaterStep } from '../host.ts';

/** All that Home asks for as it opens. Whoever wants anything else waits for the concerns that are still to come. */
const homeCalls = new Set([
  'account:status',
  'account:workspaces',
  'agent:engines',
  'drafts:read',
  'flags:read',
  'launch:mended',
  'launch:notices',
  'launch:opening',
  'projects:hangRecovery',
  'projects:list',
  'usage:reportUsageLine',
]);
const isHomePath = (path: string) => !/^\/(?:api|inspirations|library|mcp)(?:\/|$)/.test(path);

/** Brings the concerns that `installSteps` lists with `load`, each once, however many ask for it. */
export function createArrivals(install: (name: string, install: Install) => Promise<void>) {
  const waiting = new Map<LaterStep, () => Promise<void>>();
  let rest: Promise<void> | undefined;

  /** One after the other, with turns for others in between. One that fails does not keep the others away. */
  async function bringRest() {
    for (const [{ firstUse, name }, come] of [...waiting]) {
      if (firstUse) continue;
      await come().catch((failure: unknown) => noteError(failure, `install ${name}`));
      await nextTurn();
    }
  }

  async function bring(isWanted: (by: NonNullable<LaterStep['firstUse']>) => boolean | undefined) {
    await (rest ??= bringRest());
    for (const [{ firstUse }, come] of [...waiting]) if (firstUse && isWanted(firstUse)) await come();
  }

  return {
    expect(step: LaterStep) {
      let coming: Promise<void> | undefined;
      const come = async () => {
        await install(step.name, await step.load());
        waiting.delete(step);
      };
      waiting.set(step, () => (coming ??= come()));
    },
    /** All but those that wait for their first use. */
    rest: (): Promise<void> => (rest ??= bringRest()),
    async forCall(channel: string): Promise<void> {
      if (waiting.size > 0 && !homeCalls.has(channel))
        await bring(({ calls }) => calls.some((start) => channel.startsWith(start)));
    },
    async forPath(path: string): Promise<void> {
      if (waiting.size > 0 && !isHomePath(path)) await bring(({ paths }) => paths?.test(path));
    },
  };
}

export type Arrivals = ReturnType<typeof createArrivals>;
