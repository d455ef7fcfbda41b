/*
 * Takes the page's requests to agents and its moves between chats, and passes them on to the job
 * table, the controls and the chat store. Calls that name a project check it first, and calls on a
 * running request first check that it belongs to the caller. One project at a time is followed:
 * showing it closes the chat of the one before, warms its agent after a delay and listens for
 * sessions outside the app. Leaving it undoes this.
 */
import { pickEngine } from '@vantora/agent-runtime/agents/checks/engineList.ts';
import { REFERENCE_PREFIX } from '@vantora/agent-runtime/runs/runFolders.ts';
import { readRequestDetails } from '@vantora/agent-runtime/runs/readRequest.ts';
import type { OutsideSessions } from '@vantora/agent-runtime/runs/sessions/outsideSessions.ts';
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readHandedPaths } from '../projects/handedPaths.ts';
import type { Emit } from '../start/host.ts';
import type { AgentService } from './agentService.ts';
import { assertOwnRequest } from './ownRequest.ts';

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

/** The film that opens comes first: an agent takes the processor for a second as it starts. */
const warmAfterMs = 1500;

/** What went through an agent's head is shown while it works, and is most of what a long chat would send. */
function withoutThoughts(job: AgentJob): AgentJob {
  // A finished job is copied with a shorter log; the table's own job keeps its thoughts.
  return isLive(job) ? job : { ...job, log: job.log.filter(({ kind }) => kind !== 'thinking') };
}

/** Requests to agents, and the chats that they stand in. */
export function buildRequestHandlers(agents: AgentService, emit: Emit, outside: OutsideSessions): Requests {
  const { chatStore, checkProject, chats, choice, controls, engines, table } = agents;
  // The project on the screen. Delayed work compares itself with this to see whether it is still
  // wanted.
  let followed: Folder | undefined;

  async function open(project: Folder) {
    // The check throws for a folder that is not allowed, so such a folder is never opened.
    await checkProject(project);
    await agents.open(project);
  }

  /** A chat cannot be left or copied while one of its turns is still being written. */
  function assertQuiet(project: Folder) {
    if (table.hasActive(project))
      throw new Refusal('An agent still works in this chat. Let it finish, or stop it first.');
  }

  /** A project stays with the agent that it was last worked on with. */
  async function engineFor(project: Folder, asked?: string): Promise<string> {
    const last = table.list(project).find(({ kind }) => kind === 'run')?.engine;
    // The agent asked for goes in apart from the fallbacks, which are the one of the project's
    // listed run and then the general choice.
    return pickEngine(await engines.rows(), asked, [last, (await choice.read()).engine]);
  }

  async function warm(project: Folder) {
    try {
      const [engine, chat] = await Promise.all([engineFor(project), chatStore.current(project)]);
      // Both lookups take time, and the person may have gone to another project meanwhile.
      if (followed === project) await agents.warm(project, { engine, chatStart: chat });
    } catch (failure) {
      // A refusal is an expected answer, and nobody asked for this warm-up, so only other failures
      // are noted.
      if (!(failure instanceof Refusal)) noteError(failure, 'warmChat');
    }
  }

  /** A page may hand over the person's projects, and folders that the person has picked; nothing else on the disk. */
  async function checkAttachments(attachments: readonly Attachment[] = [], event: CallEvent) {
    // Attachments without the prefix name no folder to check and pass by.
    const folders = attachments.filter(({ path }) => path.startsWith(REFERENCE_PREFIX));
    for (const { kind, path } of folders) {
      const folder = path.slice(REFERENCE_PREFIX.length).trim();
      if (kind === 'project') await checkProject(folder);
      else readHandedPaths([folder], event);
    }
  }

  return {
    async 'agent:run'(event, projectPath, instruction, engine, target, details) {
      const read = readRequestDetails(details);
      // Project and attachments are checked before an agent is picked or anything is queued, so a
      // refused request leaves no job behind.
      await open(projectPath);
      await checkAttachments(read.attachments, event);
      const picked = await engineFor(projectPath, engine);
      table.assertCapacity(projectPath);
      const [chatStart, { own, picks }] = await Promise.all([chatStore.current(projectPath), choice.read()]);
      // Found only when the picked agent is one that the person added; its command then travels
      // with the request.
      const program = own.find(({ id }) => id === picked);
      // The saved pick counts only if the request names neither model nor effort. With a saved
      // model and a request that names just an effort, the saved model is not mixed in, as the two
      // may not fit together.
      const usual = read.model || read.effort ? {} : readRequestDetails(picks[picked]);
      const request = { ...usual, ...read, projectPath, instruction: String(instruction), engine: picked, target };
      return table.enqueue({ ...request, ...(chatStart && { chatStart }), ...(program && { program }) });
    },
    async 'agent:jobs'(_event, project) {
      await open(project);
      return table.list(project).map(withoutThoughts);
    },
    'agent:steer': (event, id, text, details, pick, mode) => {
      assertOwnRequest(table, event, id);
      const playhead = details?.playhead;
      // The playhead is compared with undefined because 0, the start of the film, is a real
      // position.
      return controls.steer(id, { text, mode, ...(pick && { pick }), ...(playhead !== undefined && { playhead }) });
    },
    'agent:answer': (event, id, questionId, answers) => {
      assertOwnRequest(table, event, id);
      return controls.answer(id, questionId, answers);
    },
    'agent:cancel': (event, id) => {
      assertOwnRequest(table, event, id);
      return table.cancel(id);
    },
    // What another program has asked for begins with the person's yes.
    'agent:promote': (event, id) => {
      assertOwnRequest(table, event, id);
      // Promotion happens only if the first call gives nothing truthy; otherwise its answer is the
      // result.
      return table.address(id) || table.promote(id);
    },
    'agent:unqueue': (event, id) => {
      assertOwnRequest(table, event, id);
      return table.unqueue(id);
    },

    async 'agent:chatState'(_event, project) {
      // Reading the state needs the check alone; the project is not opened for it.
      await checkProject(project);
      return chatStore.state(project);
    },
    async 'agent:newChat'(_event, project) {
      await open(project);
      // Asked after opening and right before the change, so that the answer is about the table as
      // it is now.
      assertQuiet(project);
      return chatStore.begin(project);
    },
    async 'agent:forkChat'(_event, project, id) {
      await open(project);
      assertQuiet(project);
      // The copy is made from the chat that is current at this moment; an id is passed on only if
      // the page gave one.
      return chatStore.begin(project, { forkOf: (await chatStore.state(project)).current, ...(id && { id }) });
    },
    async 'agent:selectChat'(_event, project, chat) {
      await open(project);
      assertQuiet(project);
      return chatStore.select(project, chat);
    },

    /** The project on the screen keeps its agent ready for the next words. */
    async 'agent:external-start'(_event, project) {
      await open(project);
      // Showing the same project again must not close its chat.
      if (followed && followed !== project) void chats.close(followed);
      followed = project;
      chats.show(project);
      // If A is shown at 0 ms and B at 1000, A's timer fires at 1500, finds B followed and does
      // nothing; B is warmed at 2500. The timer does not keep the app from ending.
      setTimeout(() => followed === project && void warm(project), warmAfterMs).unref();
      // Later news carries the project it was entered for, even if another is followed by then.
      const state = await outside.enter(project, (now) =>
        emit('agent:externalSession', { ...now, projectPath: project }),
      );
      return { ...state, projectPath: project };
    },
    'agent:external-stop'() {
      const left = followed;
      // Cleared first, so a warm-up still waiting finds that its project is no longer followed.
      followed = undefined;
      outside.leave();
      if (left) void chats.close(left);
      emit('agent:externalSession', { state: 'idle', projectPath: left ?? '' });
      return true;
    },
  };
}
