/*
 * Answers the page's calls about agents and saves what the person chooses. One listing joins the
 * rows of the engine check with the saved choice, and a recheck is that same listing with
 * remembered failures and models dropped first. Changes go through an updater that starts from the
 * choice as it then stands, and adding a program also needs the person's yes.
 */
import { agentAppsPresent } from '@vantora/agents/checks/agentApps.ts';
import { validateCustomEngine } from '@vantora/agents/customEngine.ts';
import { factsOf, isEngine } from '@vantora/agents/engines.ts';
import { typedLine } from '@vantora/agents/setup/updateCommand.ts';
import { readRequestDetails } from '@vantora/runs/readRequest.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { LastEngines } from '@vantora/agents/lastEngines.ts';
import type { Emit } from '../host.ts';
import type { AgentService } from './agentService.ts';
import type { AskPerson } from './askPerson.ts';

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
export function buildEngineHandlers(agents: AgentService, emit: Emit, ask: AskPerson, last: LastEngines): Engines {
  const { checkProject, choice, engines, models, updates } = agents;

  // The project is checked before its pick is read; without a project there is no pick of its own.
  async function pickIn(project: Folder | undefined) {
    if (project === undefined) return undefined;
    await checkProject(project);
    return choice.pickIn(project);
  }

  async function list({ fresh, projectPath }: { fresh?: boolean; projectPath?: Folder } = {}) {
    if (fresh) {
      updates.forgetFailures();
      models.forget();
    }
    const [rows, { access, engine }, own] = await Promise.all([
      fresh ? last.keep(engines.recheck()) : last.read(engines.rows),
      choice.read(),
      pickIn(projectPath),
    ]);
    // An agent can be saved as the choice and yet be missing from the rows, for instance after its
    // removal.
    const isListed = (id: string | undefined) => rows.some((row) => row.id === id);
    // The project's own pick wins over the general one. If the project names an agent that is not
    // listed and the general choice is, the general one is selected. If neither is listed, the
    // first ready agent that is not bundled is taken, so the bundled one is never selected without
    // having been chosen.
    const selected = [own, engine].find(isListed) ?? rows.find((row) => row.state === 'ready' && !row.bundled)?.id;
    // Only agents that work with full access alone get this mark, and only while the person has
    // not granted it.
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
    'agent:engines': (_event, options) => (options?.atOnce ? { rows: engines.inSight() } : list(options ?? {})),
    async 'agent:recheck'(_event, options) {
      const answer = await list({ ...options, fresh: true });
      const ready = answer.rows.filter(({ state }) => state === 'ready').length;
      track('desktop_agents_checked', { ready, ...agentAppsPresent() });
      return answer;
    },
    async 'agent:models'(_event, engine) {
      // Known names and custom ones pass by themselves; the rows are asked only about the rest.
      const isKnown = isEngine(engine) || engine.startsWith('custom:') || (await engines.row(engine));
      if (!isKnown) throw new Error(`unknown engine: ${engine}`);
      return models.of(engine);
    },
    async 'agent:choose-engine'(_event, engine, _place, pick, options) {
      if (!(await engines.row(engine))) throw new Refusal('Vantora does not know this agent. Choose another one.');
      const { effort, fast, model } = readRequestDetails(pick);
      // A new pick replaces the agent's earlier one whole, so a model left out now is not carried
      // over. Without a pick the earlier one stays.
      await choice.change((before) => ({
        ...before,
        engine,
        picks: pick ? { ...before.picks, [engine]: { effort, fast, model } } : before.picks,
      }));
      if (options?.projectPath) {
        await checkProject(options.projectPath);
        await choice.setPickIn(options.projectPath, engine);
      }
      emit('agent:chosen', engine);
    },
    async 'agent:add-custom'({ sender }, input) {
      const checked = validateCustomEngine(input, (await choice.read()).own);
      if (!checked.ok) return checked;
      const { args, command: program, id, label } = checked.harness;
      // The person sees the very command that would run, not just the label, which the page
      // supplies.
      const detail = `Vantora will run this program in your projects when you pick this agent:\n\n${typedLine({ program, args })}\n\nAdd it only if you typed this command yourself.`;
      if (!(await ask({ message: `Add ${JSON.stringify(label)} as an agent?`, detail, yes: 'Add Agent' }, sender)))
        return { ok: false, reason: 'It was not added.' };
      // Appends to the list as it is now, not as it was before the question, so what was saved
      // while the dialog stood open is kept.
      await choice.change((before) => ({ ...before, own: [...before.own, checked.harness] }));
      return { ok: true, id };
    },
    async 'agent:remove-custom'(_event, id) {
      await choice.change(({ engine, own, ...others }) => {
        const left = own.filter((one) => one.id !== id);
        // The general choice is dropped only if it named the program that was really removed.
        // Removing the chosen custom agent shortens the list and clears the choice; an id that is
        // not in the list changes nothing.
        return { ...others, own: left, ...((engine !== id || left.length === own.length) && { engine }) };
      });
      return true;
    },
    'agent:access': async () => (await choice.read()).access,
    async 'agent:setAccess'(_event, access) {
      // Any value other than 'full' is saved as 'auto', so an odd one cannot widen access.
      const saved = await choice.change((before) => ({ ...before, access: access === 'full' ? 'full' : 'auto' }));
      return saved.access;
    },
  };
}
