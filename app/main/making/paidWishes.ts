import type { PaidWish } from '@vantora/account/paying/consent.ts';
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { payingOf } from '../account/paying/payingService.ts';
import { agentsOf } from '../agents/agentService.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';

/** What a page wishes to be paid for, for `consent.with`: the person is asked in the window that it came from. */
export const paidWishes =
  (host: Host) =>
  (project: Folder, sender: CallEvent['sender'] | undefined, action: string): PaidWish => ({
    project,
    action,
    isReceived: studioOf(host).received.hearsOthers,
    ask: async (question) => agentsOf(host).ask(question, sender),
  });

/** What an agent does that costs: the person is asked where somebody else's work may have led to it. */
export const agentPays =
  (host: Host) =>
  <Result>(
    project: Folder,
    action: string,
    work: () => Promise<Result>,
    credits?: number | null,
    most = 0,
  ): Promise<Result> =>
    payingOf(host).consent.with(
      { ...paidWishes(host)(project, undefined, action), credits, most, fromAgent: true },
      work,
    );
