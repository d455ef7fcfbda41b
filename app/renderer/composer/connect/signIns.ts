import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { useAgentChoice } from '../agents/agentChoice.ts';
import { missingStep, useConnect } from './connectStore.ts';

const signIns = new Map<string, Epoch>();

/** When an agent that nobody was signed in to was last seen to be ready again; 0: not since the page was opened. */
export const signedInAt = (engine: string): Epoch => signIns.get(engine) ?? 0;

useAgentChoice.subscribe((now, before) => {
  // Words that wait for this very sign-in go now; nothing older goes with them.
  if (now.engines === before.engines || useConnect.getState().forSend) return;
  for (const row of now.engines) {
    const was = before.engines.find(({ id }) => id === row.id);
    if (was && missingStep(was) === 'sign-in' && !missingStep(row)) signIns.set(row.id, Date.now());
  }
});
