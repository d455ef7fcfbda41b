/*
 * Connects the run service to the rest of the app. It answers questions that other parts ask
 * through the joints, passes each job event on to those who keep or show something of a run, and
 * adds the request, plan, fitting and inspector handlers. Live work is made known so that signing
 * out, quitting and moving a project can deal with it first. What needs an end is given to the
 * cleanup or to a step of quitting.
 */
import { improvePrompt } from '@vantora/runs/requests/improvePrompt.ts';
import { openChatOffer } from '@vantora/runs/requests/openChatOffer.ts';
import { createAwakeKeeper } from '@vantora/runs/keepAwake.ts';
import { createOutsideSessions } from '@vantora/runs/sessions/outsideSessions.ts';
import { sessionFoldersOf } from '@vantora/runs/sessions/sessionFiles.ts';
import { realPathKey } from '@vantora/system/paths/pathKey.ts';
import { createRequestsUnasked } from '@vantora/runs/requests/requestsUnasked.ts';
import { saveHandOverRead } from '@vantora/runs/sessions/handOver.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { promptBridge } from '@vantora/studio-contracts/bridge/areas/prompt.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { setGuardOrigin } from '@vantora/system/reports/noteGuardRefusal.ts';
import { agentName } from '@vantora/runs/jobRecord.ts';
import { assertOwnRequest } from '@vantora/runs/ownRequest.ts';
import { factsOf } from '@vantora/agents/engines.ts';
import { dirname, join } from 'node:path';
import { agentsOf } from '../agents/agentService.ts';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildFitHandlers } from './fitHandlers.ts';
import { buildInspectorHandlers } from './inspectorHandlers.ts';
import { buildPlanHandlers } from './planHandlers.ts';
import { buildRequestHandlers } from './requestHandlers.ts';
import { runsOf } from './runService.ts';
import { followWaitingRequests } from './waitingRequests.ts';

/** What goes with a request to its agent, and what is kept of how the run went. */
export function installRuns(host: Host): void {
  const { cleanup, handlers, joints, paths, quit, shell } = host;
  const agents = agentsOf(host);
  const projects = projectsOf(host);
  const runs = runsOf(host);
  const { followReceived, open, table } = runs;
  const { secrets, telemetry, traces } = runs.records;
  // Tells guard reports whether a project was received from somebody else or is the person's own.
  setGuardOrigin(async (project) => ((await studioOf(host).received.roots(project)).received ? 'received' : 'own'));
  // Names the person whose yes to unasked requests counts. Null means that an account service is
  // there but gives nobody to hold the yes for.
  async function whoIsHere(): Promise<string | null> {
    const account = joints.ask('account');
    // Without the maker's services nobody signs in: then the yes is that of this computer's person.
    if (!account) return agents.choice.computer();
    return (await account.signedIn()) ? (agents.payer() ?? null) : null;
  }
  const unasked = createRequestsUnasked({
    file: join(paths.data, 'requests-unasked.json'),
    account: whoIsHere,
    table,
  });

  // The table's methods and the opening of a project are offered together, under one name.
  joints.provide('jobs', { ...table, open });
  joints.hear('accountWork', () => {
    // The list is taken when the question is asked. A job that starts afterwards is neither
    // counted nor cancelled by this stop.
    const live = table.all().filter(isLive);
    const stop = () => {
      for (const { id } of live) table.cancel(id, { by: 'sign-out' });
      // Cancelling only begins the end of a job, so the caller gets the table's promise to wait
      // on.
      return table.quiet();
    };
    // Words for the case of a single live job. It is attached below only when the count is exactly
    // 1, which is why the job can be taken as present. Without a project name it gives no text.
    async function only() {
      const [job] = live;
      const name = await joints.ask('projects')?.nameOf(job!.projectPath);
      return name && `what ${agentName(job!)} is doing in “${name}”`;
    }
    return { kind: 'runs', count: live.length, stop, ...(live.length === 1 && { only }) };
  });
  joints.hear('work', () => (table.hasLive() ? "the agent's work" : undefined));
  joints.hear('agentUpdate', async (engine) => {
    // Engines marked as staying for chats have a process from before the update, so their chats
    // are renewed.
    if (factsOf(engine)?.staysForChats) await runs.chats.renew();
  });
  // Works in two steps: the chat is closed before the folder moves, and the returned function is
  // called with the place where the folder ended up. If that is the old place, the runs are not
  // told of a move.
  joints.hear('projectMove', async (from) => {
    await runs.chats.close(from);
    return (at) => at !== from && runs.moved(from, at);
  });
  cleanup.add(table.onIdle((project) => joints.tell('idle', project)));
  followWaitingRequests(host, runs);

  const outside = createOutsideSessions({
    // The watched folder is the parent of the folder that holds Claude's sessions, read from the
    // environment as it is at that moment.
    agentFolder: () => dirname(sessionFoldersOf(agents.environment.now()).claude),
    log: host.log,
  });
  cleanup.add(outside.stop);
  // An agent in a terminal is not told of other changes, and would write over them.
  joints.hear('lock', (project) =>
    outside.isActive(realPathKey(project))
      ? 'A terminal agent run is active in this project. Wait for it to finish before making another change.'
      : undefined,
  );
  // Asks the desktop to stay awake on account of jobs; the job events below tell it how they
  // stand.
  const awake = createAwakeKeeper(() => shell.desktop.keepAwake('An agent works on a film'));
  cleanup.add(awake.stop);

  // Saves what a finished run has read of a hand-over, once. Jobs that are not done, or that the
  // table no longer has, are passed over.
  function keepHandOver({ id, status, projectPath }: AgentJob) {
    const job = status === 'done' ? table.find(id) : undefined;
    if (!job?.own.conversation.handoffRead) return;
    void saveHandOverRead(projectPath, job.own.conversation.handoffRead).catch((failure: unknown) =>
      noteError(failure, 'handOverRead'),
    );
    // The save has already been given the value. Removing it here keeps a further event of the
    // same done job from saving it again.
    delete job.own.conversation.handoffRead;
  }
  cleanup.add(
    table.onEvent((event) => {
      // One event serves all followers in this order. The slow ones are not awaited and note their
      // own failures, so that they hold up neither the page nor the followers after them.
      const { job } = event;
      host.emit('agent:jobEvent', event);
      awake.hear(job);
      joints.tell('job', job);
      // Secrets are followed on the table's full record, not on the job that the event carries,
      // and a job that is gone from the table is skipped.
      const record = table.find(job.id);
      if (record) secrets.follow(record);
      telemetry.follow(job);
      traces.follow(job);
      followReceived(job);
      keepHandOver(job);
      void unasked.follow(job).catch((failure: unknown) => noteError(failure, 'requestsUnasked'));
    }),
  );
  quit.step('work', 'agents', () => runs.end());
  // Traces and telemetry end only after the table is quiet, since job events still feed them until
  // then.
  quit.step('work', 'run records', () => table.quiet().then(() => Promise.all([traces.end(), telemetry.end()])));

  // Gives true only for the second button. Cancel is button 0 and also the answer to a closed
  // dialog, so closing it never turns the setting on.
  async function confirmUnasked({ sender }: CallEvent): Promise<boolean> {
    // The dialog is tied to the window that asked. A sender that is no window, or whose window is
    // gone, gets a dialog without one.
    const window = shell.windows.all().find(({ id }) => sender.kind === 'window' && id === sender.windowId);
    const { button } = await inDialog(() =>
      shell.dialogs.message({
        kind: 'warning',
        message: 'Run the requests of connected apps without asking?',
        detail: 'Every app that you have connected can then set your agent to work on your films, at your cost.',
        buttons: ['Cancel', 'Run without asking'],
        cancel: 0,
        ...(window && { window }),
      }),
    );
    return button === 1;
  }

  handlers.add({
    ...buildRequestHandlers(agents, runs, host.emit, outside),
    ...buildPlanHandlers(projects, agents, runs),
    ...buildFitHandlers(agents, runs),
    ...buildInspectorHandlers({
      runs,
      checkProject: projects.open.check,
      envOf: agents.envOf,
      // A build that is not packaged shows the inspector without a flag; a packaged one needs the
      // flag to be on.
      isAllowed: async () => !paths.packaged || flagOn('desktop-devtools'),
    }),
    'agent:requestsUnasked': () => unasked.isOn(),
    'agent:setRequestsUnasked': (event, on) => unasked.choose(on, () => confirmUnasked(event)),
    // The request must belong to the caller before its project is used, and the question about
    // cost comes before the offer is opened.
    async 'agent:openChatOffer'(event, id) {
      assertOwnRequest(table, event, id);
      const job = table.find(id);
      if (job) await agents.confirmPaidSend(event, job.projectPath, job.engine);
      return openChatOffer(runs, id);
    },
    'prompt:improve': ({ signal }, wish) => improvePrompt(wish, agents.fast.start, signal),
  } satisfies Partial<Handlers<typeof agentBridge & typeof promptBridge>>);
}
