import { improvePrompt } from '@vantora/runs/requests/improvePrompt.ts';
import { openChatOffer } from '@vantora/runs/requests/openChatOffer.ts';
import { createReceivedRuns } from '@vantora/runs/requests/receivedRuns.ts';
import { createRequestsUnasked } from '@vantora/runs/requests/requestsUnasked.ts';
import { saveHandOverRead } from '@vantora/runs/sessions/handOver.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { promptBridge } from '@vantora/studio-contracts/bridge/areas/prompt.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { setGuardOrigin } from '@vantora/system/reports/noteGuardRefusal.ts';
import { assertOwnRequest } from '@vantora/runs/ownRequest.ts';
import { join } from 'node:path';
import { agentsOf } from '../agents/agentService.ts';
import { gitTrustOf } from '../projects/gitTrustOf.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildInspectorHandlers } from './inspectorHandlers.ts';
import { runRecordsOf } from './runRecords.ts';

/** What goes with a request to its agent, and what is kept of how the run went. */
export function installRuns(host: Host): void {
  const { cleanup, handlers, joints, paths, quit, shell } = host;
  const agents = agentsOf(host);
  const { table } = agents;
  const { envOf, secrets, telemetry, traces, watch } = runRecordsOf(host);
  const received = createReceivedRuns({
    rootsOf: studioOf(host).received.roots,
    checkGit: gitTrustOf(host).stripReceivedGit,
  });
  setGuardOrigin(async (project) => ((await studioOf(host).received.roots(project)).received ? 'received' : 'own'));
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

  joints.provide('watchTurn', watch);
  joints.provide('secretsOfRun', secrets.of);
  joints.provide('checkFolders', received.before);

  function keepHandOver({ id, status, projectPath }: AgentJob) {
    const job = status === 'done' ? table.find(id) : undefined;
    if (!job?._handoffRead) return;
    void saveHandOverRead(projectPath, job._handoffRead).catch((failure: unknown) =>
      noteError(failure, 'handOverRead'),
    );
    delete job._handoffRead;
  }
  cleanup.add(
    table.onEvent(({ job }) => {
      const record = table.find(job.id);
      if (record) secrets.follow(record);
      telemetry.follow(job);
      traces.follow(job);
      received.follow(job);
      keepHandOver(job);
      void unasked.follow(job).catch((failure: unknown) => noteError(failure, 'requestsUnasked'));
    }),
  );
  quit.step('work', 'run records', () => table.quiet().then(() => Promise.all([traces.end(), telemetry.end()])));

  async function confirmUnasked({ sender }: CallEvent): Promise<boolean> {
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
    ...buildInspectorHandlers({ agents, envOf, isAllowed: async () => !paths.packaged || flagOn('desktop-devtools') }),
    'agent:requestsUnasked': () => unasked.isOn(),
    'agent:setRequestsUnasked': (event, on) => unasked.choose(on, () => confirmUnasked(event)),
    async 'agent:openChatOffer'(event, id) {
      assertOwnRequest(table, event, id);
      const job = table.find(id);
      if (job) await agents.confirmPaidSend(event, job.projectPath, job.engine);
      return openChatOffer(agents, id);
    },
    'prompt:improve': ({ signal }, wish) => improvePrompt(wish, agents.fast.start, signal),
  } satisfies Partial<Handlers<typeof agentBridge & typeof promptBridge>>);
}
