/*
 * Joins the accounts and the billing of agents, both built from the same folder and sealer. The
 * environment for a run passes through both in turn, and a row for the list of agents is gathered
 * from the same two.
 */
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Sealer } from '@vantora/system/secrets/sealer.ts';

import { factsOf } from '../engines.ts';
import { createAgentAccounts } from './agentAccounts.ts';
import { createAgentBilling } from './agentBilling.ts';

/** In whose name each agent works, and who pays: what its environment says beside that of all agents. */
export function createEngineTerms(parts: { folder: string; sealer: Sealer }) {
  const accounts = createAgentAccounts(parts);
  const billing = createAgentBilling(parts);
  return {
    accounts,
    billing,
    // Billing works on what the account has already changed, so its word on keys is the last.
    apply: async (engine: string, env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> =>
      billing.apply(engine, await accounts.apply(engine, env)),
    async row(engine: string): Promise<Partial<EngineRow>> {
      const [payment, list] = await Promise.all([billing.state(engine), accounts.list(engine)]);
      return {
        ...(payment && { billing: payment }),
        ...(list.length > 0 && { accounts: list }),
        ...(factsOf(engine)?.home && { canAddAccount: true }),
      };
    },
  };
}

export type EngineTerms = ReturnType<typeof createEngineTerms>;
