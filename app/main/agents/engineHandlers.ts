import { validateCustomEngine } from '@vantora/agent-runtime/agents/customEngine.ts';
import { factsOf } from '@vantora/agent-runtime/agents/engines.ts';
import { listModels } from '@vantora/agent-runtime/agents/models/listModels.ts';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Emit } from '../start/host.ts';
import type { AgentService } from './agentService.ts';

type Engines = Pick<
  Handlers<typeof agentBridge>,
  | 'agent:engines'
  | 'agent:recheck'
  | 'agent:models'
  | 'agent:choose-engine'
  | 'agent:add-custom'
  | 'agent:remove-custom'
  | 'agent:access'
  | 'agent:setAccess'
>;

/** The agents on this computer, and what the person chose about them. */
export function buildEngineHandlers({ choice, engines, environment, terms }: AgentService, emit: Emit): Engines {
  async function marked(rows: EngineRow[]) {
    const { access, engine } = await choice.read();
    const selected = engine ?? rows.find(({ state }) => state === 'ready')?.id;
    const needsFullAccess = access === 'full' ? {} : ({ needsFullAccess: true } as const);
    return {
      rows: rows.map((row) => ({
        ...row,
        selected: row.id === selected,
        ...(factsOf(row.id)?.fullAccessOnly && needsFullAccess),
      })),
    };
  }

  return {
    'agent:engines': async (_event, options) => marked(await (options?.fresh ? engines.recheck() : engines.rows())),
    'agent:recheck': async () => marked(await engines.recheck()),
    'agent:models': async (_event, engine) => listModels(engine, await terms.apply(engine, await environment.get())),
    async 'agent:choose-engine'(_event, engine, _place, pick) {
      const known = (await engines.rows()).some(({ id }) => id === engine);
      if (!known) throw new Refusal('Vantora does not know this agent. Choose another one.');
      await choice.change((before) => ({
        ...before,
        engine,
        picks: pick ? { ...before.picks, [engine]: pick } : before.picks,
      }));
      emit('agent:chosen', engine);
    },
    async 'agent:add-custom'(_event, input) {
      const checked = validateCustomEngine(input, (await choice.read()).own);
      if (!checked.ok) return checked;
      await choice.change((before) => ({ ...before, own: [...before.own, checked.harness] }));
      return { ok: true, id: checked.harness.id };
    },
    async 'agent:remove-custom'(_event, id) {
      const { own } = await choice.read();
      await choice.change((before) => ({ ...before, own: before.own.filter((engine) => engine.id !== id) }));
      return own.some((engine) => engine.id === id);
    },
    'agent:access': async () => (await choice.read()).access,
    async 'agent:setAccess'(_event, access) {
      const saved = await choice.change((before) => ({ ...before, access: access === 'full' ? 'full' : 'auto' }));
      return saved.access;
    },
  };
}
