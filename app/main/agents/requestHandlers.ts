import { pickEngine } from '@vantora/agent-runtime/agents/checks/engineList.ts';
import { readRequestDetails } from '@vantora/agent-runtime/runs/readRequest.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Emit } from '../start/host.ts';
import type { AgentService } from './agentService.ts';

type AgentHandlers = Handlers<typeof agentBridge>;
type Requests = Pick<
  AgentHandlers,
  | 'agent:run'
  | 'agent:jobs'
  | 'agent:steer'
  | 'agent:answer'
  | 'agent:cancel'
  | 'agent:promote'
  | 'agent:unqueue'
  | 'agent:chatState'
  | 'agent:newChat'
  | 'agent:forkChat'
  | 'agent:selectChat'
  | 'agent:external-start'
  | 'agent:external-stop'
>;

const mostOpen = 50;

/** Requests to agents, and the chats that they stand in. */
export function buildRequestHandlers(agents: AgentService, emit: Emit): Requests {
  const { chatStore, checkProject, chats, choice, controls, engines, table } = agents;
  let followed: Folder | undefined;

  async function open(project: Folder) {
    await checkProject(project);
    await agents.open(project);
  }

  function assertRoom(project: Folder) {
    const waiting = table.list(project).filter(({ status }) => status === 'queued' || status === 'waiting');
    if (waiting.length >= mostOpen) {
      throw new Refusal('Many requests wait in this project already. Let some of them finish, then send again.');
    }
  }

  /** A chat cannot be left or copied while one of its turns is still being written. */
  function assertQuiet(project: Folder) {
    if (table.hasActive(project))
      throw new Refusal('An agent still works in this chat. Let it finish, or stop it first.');
  }

  async function warm(project: Folder) {
    const rows = await engines.rows();
    const last = table.list(project).find(({ kind }) => kind === 'run')?.engine;
    if (!rows.some(({ state }) => state === 'ready')) return;
    const engine = last ?? pickEngine(rows, (await choice.read()).engine);
    await agents.warm(project, engine, await chatStore.current(project));
  }

  return {
    async 'agent:run'(_event, projectPath, instruction, engine, target, details) {
      const read = readRequestDetails(details);
      await open(projectPath);
      const asked = engine || (await choice.read()).engine;
      const picked = pickEngine(await engines.rows(), asked);
      assertRoom(projectPath);
      const chatStart = await chatStore.current(projectPath);
      const request = { ...read, projectPath, instruction: String(instruction), engine: picked, target };
      return table.enqueue({ ...request, ...(chatStart && { chatStart }) });
    },
    async 'agent:jobs'(_event, project) {
      await open(project);
      return table.list(project);
    },
    'agent:steer': (_event, id, text, details, pick, mode) => {
      const playhead = details?.playhead;
      return controls.steer(id, { text, mode, ...(pick && { pick }), ...(playhead !== undefined && { playhead }) });
    },
    'agent:answer': (_event, id, questionId, answers) => controls.answer(id, questionId, answers),
    'agent:cancel': (_event, id) => table.cancel(id),
    'agent:promote': (_event, id) => table.promote(id),
    'agent:unqueue': (_event, id) => table.unqueue(id),

    async 'agent:chatState'(_event, project) {
      await checkProject(project);
      return chatStore.state(project);
    },
    async 'agent:newChat'(_event, project) {
      await open(project);
      assertQuiet(project);
      return chatStore.begin(project);
    },
    async 'agent:forkChat'(_event, project, id) {
      await open(project);
      assertQuiet(project);
      return chatStore.begin(project, id ?? (await chatStore.state(project)).current);
    },
    async 'agent:selectChat'(_event, project, chat) {
      await open(project);
      assertQuiet(project);
      return chatStore.select(project, chat);
    },

    /** The project on the screen keeps its agent ready for the next words. */
    async 'agent:external-start'(_event, project) {
      await open(project);
      if (followed && followed !== project) void chats.close(followed);
      followed = project;
      chats.show(project);
      void warm(project).catch((failure: unknown) => noteError(failure, 'warmChat'));
      return { state: 'idle', projectPath: project };
    },
    'agent:external-stop'() {
      const left = followed;
      followed = undefined;
      if (left) void chats.close(left);
      emit('agent:externalSession', { state: 'idle', projectPath: left ?? '' });
      return true;
    },
  };
}
