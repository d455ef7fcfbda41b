/*
 * Takes requests to agents from the page and manages the chats in which they stand. A new request
 * is read, checked, confirmed and queued in a fixed order, while handlers for an existing one
 * first make sure that the caller may touch it. The project on the screen is remembered in one
 * shared variable. Work that goes on in the background compares itself with that variable after
 * each wait, because the person may have gone to another project by then.
 */
import { approvedAfter, commandWord } from '@vantora/agents/launch/antigravity.ts';
import { tryPlugin } from '@vantora/runs/tryPlugin.ts';
import { readRequestDetails } from '@vantora/runs/readRequest.ts';
import { momentOf, readTarget } from '@vantora/runs/requests/readPointing.ts';
import { assertNotResent } from '@vantora/runs/requests/sendGuards.ts';
import type { OutsideSessions } from '@vantora/runs/sessions/outsideSessions.ts';
import type { ChatState } from '@vantora/studio-contracts/chat/chatState.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { assertOwnRequest } from '@vantora/runs/ownRequest.ts';
import type { Emit } from '../host.ts';
import type { AgentService } from '../agents/agentService.ts';
import { checkAttachments } from './checkAttachments.ts';
import type { RunService } from './runService.ts';

type AgentHandlers = Handlers<typeof agentBridge>;
type Requests = Pick<
  AgentHandlers,
  | 'agent:run'
  | 'agent:jobs'
  | 'agent:steer'
  | 'agent:answer'
  | 'agent:cancel'
  | 'agent:cancelHeld'
  | 'agent:tryPlugin'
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

/** Characters that a card shows of a thought. */
const shownThought = 240;

/** Whole, what went through an agent's head is most of what a long chat would send. A last thought led to nothing. */
function withShortThoughts(job: AgentJob): AgentJob {
  // A live job keeps its full log, as its last thought may still lead somewhere.
  if (isLive(job)) return job;
  // Cuts the log after its last entry that is no thought. With the kinds text, thinking, thinking
  // the index is 0 and one entry stays; with nothing but thoughts it is -1, and the log becomes
  // empty.
  const end = job.log.findLastIndex(({ kind }) => kind !== 'thinking') + 1;
  const log = job.log.slice(0, end).map((entry) => {
    const isLong = entry.kind === 'thinking' && entry.text.length > shownThought;
    // A thought of 300 characters becomes 240 and an ellipsis. The entry is copied, so the job in
    // the table keeps the whole text.
    return isLong ? { ...entry, text: `${entry.text.slice(0, shownThought)}…` } : entry;
  });
  return { ...job, log };
}

/** Requests to agents, and the chats that they stand in. */
export function buildRequestHandlers(
  agents: AgentService,
  runs: RunService,
  emit: Emit,
  outside: OutsideSessions,
): Requests {
  const { ask, checkProject, choice, guides } = agents;
  const { chatStore, chats, controls, table } = runs;
  // The project on the screen, or undefined when there is none. Only the external-start and
  // external-stop handlers set it.
  let followed: Folder | undefined;

  async function open(project: Folder) {
    await checkProject(project);
    await runs.open(project);
  }

  /** A chat cannot be left or copied while one of its turns is still being written. Its process goes with it. */
  async function changeChat(project: Folder, change: () => Promise<ChatState>): Promise<ChatState> {
    // The project has to be open before the table can tell whether it has active work.
    await open(project);
    // What another program has asked for holds nothing up until the person lets it run.
    if (table.hasActive(project))
      throw new Refusal('An agent still works in this chat. Let it finish, or stop it first.');
    // The store changes first. The table then enters the chat that the new state calls current, or
    // none when its id is not among the starts.
    const state = await change();
    table.enterChat(
      project,
      state.starts.find(({ id }) => id === state.current),
    );
    // The page gets the new state without waiting for the agent's process, which is renewed and
    // warmed behind it.
    void chats.renew(project).then(() => warm(project));
    return state;
  }

  // Gets an agent ready for the next words, if the project is still on the screen. Nobody waits
  // for it, so it deals with its own failures: a refusal is expected and stays silent, others are
  // noted.
  async function warm(project: Folder) {
    try {
      const next = followed === project && (await runs.resolve(project));
      // Resolving takes time, and the person may have left meanwhile, so the project is compared
      // once more before a process is started.
      if (next && followed === project) await runs.warm(project, next);
      // If the person left during the warming, nobody else would end the new process, so it is
      // closed here.
      if (next && followed !== project) await chats.close(project);
    } catch (failure) {
      if (!(failure instanceof Refusal)) noteError(failure, 'warmChat');
    }
  }

  /** Antigravity stops at each command that it may not run. The person's yes is for that command and this message. */
  async function approve({ sender }: CallEvent, project: Folder, id: string, message: string): Promise<string[]> {
    const job = table.find(id);
    const approved = approvedAfter(project, job, message, {
      approved: job?.own.request.approved,
      jobs: table.list(project),
    });
    // The last entry is the command in question; the ones before it were approved earlier. The
    // whole list goes back to the run.
    const command = approved.at(-1)!;
    const question = { message: 'Let Antigravity run this command?', detail: command, yes: 'Allow' };
    if (!(await ask(question, sender))) throw new Refusal('The command was not allowed.');
    // Only the command's word is counted, not the full command with its arguments.
    track('desktop_agy_command_approved', { command_word: commandWord(command) });
    return approved;
  }

  /** Tells how many people get as far as a first request. */
  async function noteFirstRequest() {
    // Once the mark is stored, later requests stop here, so the first one is counted once.
    if ((await choice.read()).hasSent) return;
    await choice.change((before) => ({ ...before, hasSent: true }));
    track('desktop_prompt_first_sent');
  }

  return {
    async 'agent:run'(event, projectPath, instruction, engine, pointed, details) {
      // The time is taken before any check or dialog, so it tells when the person sent the
      // request, not when it was queued.
      const [read, target, sentAt] = [readRequestDetails(details), readTarget(pointed), Date.now()];
      await open(projectPath);
      await checkAttachments(agents, projectPath, read.attachments, event);
      const approved = read.approves
        ? await approve(event, projectPath, read.approves, read.ask ?? instruction)
        : undefined;
      // These do not depend on each other and run side by side. A failed plugin offer is noted and
      // left out, while a failure of the other two stops the request. The earlier pick is read
      // here, before it can be replaced below.
      const [run, pluginOffer, before] = await Promise.all([
        runs.resolve(projectPath, { engine, model: read.model, effort: read.effort }),
        read.plugin
          ? undefined
          : guides.pluginOffer(read.attachments).catch((failure: unknown) => {
              noteError(failure, 'pluginOffer');
              return undefined;
            }),
        choice.pickIn(projectPath),
      ]);
      if (read.recipeOf) await agents.plugins.checkRecipeRun(read.recipeOf, projectPath, instruction);
      // Later entries win: details replace resolved settings of the same name, and the path,
      // instruction and target come last so that no detail can replace them.
      const asked = { ...run, ...read, projectPath, instruction: String(instruction), target };
      const request = await runs.prepare({ ...asked, moment: momentOf(asked) });
      await agents.confirmPaidSend(event, projectPath, run.engine);
      // The checks for a repeated request and for room come after the last dialog. Nothing is
      // awaited from here to the queueing, so no second request can slip in between.
      assertNotResent(table.all(), projectPath, read);
      table.assertCapacity(projectPath);
      const id = table.enqueue({ ...request, pluginOffer, inner: { ...request.inner, approved, sentAt } });
      if (read.behind) controls.heardWords(read.behind, asked.instruction);
      if (table.find(id)?.status === 'queued') track('desktop_run_queued');
      void noteFirstRequest().catch((failure: unknown) => noteError(failure, 'firstRequest'));
      // The engine becomes the project's pick only once its request is queued. If storing that
      // fails, the request still stands and its id is returned.
      if (before !== run.engine)
        await choice
          .setPickIn(projectPath, run.engine, { engine: before })
          .catch((failure: unknown) => noteError(failure, 'projectPick'));
      return id;
    },
    async 'agent:jobs'(_event, project) {
      await open(project);
      return table.list(project).map(withShortThoughts);
    },
    async 'agent:steer'(event, id, text, details, pick, mode) {
      assertOwnRequest(table, event, id);
      // Only the playhead is taken from the details; anything else sent along is dropped.
      const { playhead } = readRequestDetails({ playhead: details?.playhead });
      // Read before steering, so that the count tells which state the words met.
      const target = table.find(id)?.status === 'queued' ? 'queued' : 'running';
      const { effort, fast, model } = readRequestDetails(pick);
      // A falsy answer means that the words were not taken, and then they are neither heard nor
      // counted.
      const taken = await controls.steer(id, { text: String(text), mode, pick: { effort, fast, model }, playhead });
      if (taken) {
        controls.heardWords(id, String(text));
        track('desktop_run_steered', { target });
      }
      return taken;
    },
    'agent:answer': (event, id, questionId, answers) => {
      assertOwnRequest(table, event, id);
      return controls.answer(id, questionId, answers);
    },
    'agent:cancel': (event, id) => {
      assertOwnRequest(table, event, id);
      return table.cancel(id);
    },
    'agent:cancelHeld': (event, id) => {
      assertOwnRequest(table, event, id);
      return runs.held.cancel(id);
    },
    async 'agent:tryPlugin'(event, id) {
      assertOwnRequest(table, event, id);
      const job = table.find(id);
      if (job) await agents.confirmPaidSend(event, job.projectPath, job.engine);
      const chatStart = await chatStore.current(job?.projectPath ?? '');
      return tryPlugin(table, id, chatStart);
    },
    // What another program has asked for begins with the person's yes.
    'agent:promote': (event, id) => {
      assertOwnRequest(table, event, id);
      // Addressing the request is tried first; it is promoted only when that gives nothing.
      return table.address(id) || table.promote(id);
    },
    'agent:unqueue': (event, id) => {
      assertOwnRequest(table, event, id);
      const isTaken = table.unqueue(id);
      if (isTaken) track('desktop_run_unqueued');
      return isTaken;
    },

    async 'agent:chatState'(_event, project) {
      // Reads the chat store alone, so the project is checked but its runs are not opened.
      await checkProject(project);
      return chatStore.state(project);
    },
    'agent:newChat': (_event, project) => changeChat(project, () => chatStore.begin(project)),
    'agent:forkChat': (_event, project, id) =>
      changeChat(project, () =>
        chatStore.fork(project, {
          // A chat is empty when no job of the project began in it. The id is passed on only if it
          // is text of 1 to 80 letters, digits, underscores or hyphens; otherwise the store gets
          // none.
          isEmpty: (chat) => !table.list(project).some(({ chatStart }) => chatStart?.id === chat),
          ...(typeof id === 'string' && /^[\w-]{1,80}$/.test(id) && { id }),
        }),
      ),
    'agent:selectChat': (_event, project, chat) => changeChat(project, () => chatStore.select(project, chat)),

    /** The project on the screen keeps its agent ready for the next words. */
    async 'agent:external-start'(_event, project) {
      await open(project);
      // One project is followed at a time, so the agent of the one before is closed. Starting the
      // same project again leaves its agent alone.
      if (followed && followed !== project) void chats.close(followed);
      followed = project;
      chats.show(project);
      runs.carryOn(project);
      // The project may be left before the time is up, hence the comparison. The timer does not
      // keep the process alive by itself.
      setTimeout(() => followed === project && void warm(project), warmAfterMs).unref();
      const state = await outside.enter(project, (now) =>
        emit('agent:externalSession', { ...now, projectPath: project }),
      );
      // One that was at work when the project was left has not changed, and would not be told of.
      if (followed === project && state.state !== 'idle')
        emit('agent:externalSession', { ...state, projectPath: project });
      return { ...state, projectPath: project };
    },
    'agent:external-stop'() {
      // The project is remembered and then cleared before anything else, so that a warming still
      // under way finds itself out of date and closes what it started.
      const left = followed;
      followed = undefined;
      outside.leave();
      if (left) void chats.close(left);
      emit('agent:externalSession', { state: 'idle', projectPath: left ?? '' });
      return true;
    },
  };
}
