/*
 * Passes page calls about plugins and skills on to the agent service, after checking the project
 * in the calls that list or switch something for one. Reading and switching skills falls back to
 * the stored engine when the page names none. Saving a page as a skill has the longest way: the
 * sender and the project are checked here, then `savePageSkill` gets the person's question and the
 * switching on as callbacks.
 */
import { savePageSkill } from '@vantora/agents/skills/savePageSkill.ts';
import { engineLabel, factsOf } from '@vantora/agents/engines.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { pluginsBridge } from '@vantora/studio-contracts/bridge/areas/plugins.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { AgentService } from './agentService.ts';
import type { AskPerson } from './askPerson.ts';

type Skills = Pick<
  Handlers<typeof agentBridge>,
  'agent:skills' | 'agent:skill' | 'agent:setSkill' | 'agent:savePageSkill'
>;

/** Ways of working that the person kept from chats. */
export function buildPluginHandlers({ checkProject, plugins }: AgentService): Handlers<typeof pluginsBridge> {
  return {
    async 'plugins:list'(_event, project) {
      await checkProject(project);
      return plugins.list(project);
    },
    'plugins:save': (_event, record, keptJob, recipeJob) => plugins.save(record, keptJob, recipeJob),
    async 'plugins:setOn'(_event, id, project, on) {
      await checkProject(project);
      await plugins.setOn(String(id), project, on === true);
    },
  };
}

/** What agents can be told to read: the app's guides, and the person's own skills. */
export function buildSkillHandlers(agents: AgentService, ask: AskPerson): Skills {
  const { checkProject, choice, environment, guides } = agents;
  // The stored choice is read just when no engine was asked for, and 'claude' stands in when that
  // has none either. An empty string counts as asked, since `??` passes over null and undefined
  // alone.
  const engineOf = async (asked?: string) => asked ?? (await choice.read()).engine ?? 'claude';

  /** The page could ask by itself, and the skill counts outside the app too: only the person's own yes does. */
  async function confirm(sender: CallEvent['sender'], engine: string, slug: string, folder: Folder) {
    const agent = engineLabel(factsOf(engine)?.ownSkills ?? engine);
    const detail = [
      `Vantora asked to save a page from this project as a ${agent} skill in:`,
      folder,
      `${agent} loads skills from there in every session, including ones you run outside Vantora.`,
      'Save it only if you just pressed Save as skill yourself.',
    ].join('\n\n');
    const question = { kind: 'warning', message: `Save the skill ${slug}?`, detail, yes: 'Save Skill' } as const;
    // A no is thrown, not returned, so whoever awaits this cannot go on as if the person had
    // agreed.
    if (!(await ask(question, sender))) throw new Refusal('The skill was not saved.');
  }

  return {
    async 'agent:skills'(_event, project, engine) {
      // Null stands for no project: there is nothing to check then, and `guides` gets the null as
      // it is.
      if (project !== null) await checkProject(project);
      return guides.list(project, await engineOf(engine));
    },
    'agent:skill': async (_event, id, engine) => guides.card(id, await engineOf(engine)),
    async 'agent:setSkill'(_event, project, id, on, engine) {
      await checkProject(project);
      // Values from the page are not taken at their word: whatever is not exactly true switches
      // the skill off.
      await guides.set(project, String(id), on === true, await engineOf(engine));
    },
    async 'agent:savePageSkill'({ sender }, project, page, name, engine) {
      // This comes before the project is checked and the environment read, so a refused sender
      // sets nothing going.
      if (sender.kind !== 'window') throw new Refusal('Save a page as a skill from its card in the chat.');
      await checkProject(project);
      // The engine is used as given, without the fallback of `engineOf`: the same one decides the
      // account in the environment, the agent named in the question and where the skill is
      // switched on.
      await savePageSkill({
        ...{ project, page: String(page), name: String(name), engine },
        env: await agents.terms.accounts.apply(engine, await environment.get()),
        taken: await guides.ownNames(),
        // The question shows the name and folder that `savePageSkill` hands over, not the raw name
        // from the page.
        confirm: (wanted, folder) => confirm(sender, engine, wanted, folder),
        pick: (slug) => guides.set(project, slug, true, engine),
      });
    },
  };
}
