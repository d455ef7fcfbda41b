/*
 * Ties the agent service to the project folders and keeps projects with held requests known across
 * restarts. Runs get callbacks for a folder's git environment, for the process that holds it and
 * for hearing writes. The holder lookup also serves the handler that closes a preview. A table
 * listener saves the held projects when a job failed at a usage limit; once the main window has
 * opened, that list is read back and its projects are opened before held requests are looked at.
 */
import { closeHistoryPreview, isOwnPreview } from '@vantora/projects/previewProcesses.ts';
import { hearRunWrites } from '@vantora/runs/runWrites.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isListed, listFiles } from '@vantora/studio-server/files/projectFiles.ts';
import { describeProcess } from '@vantora/system/process/describeProcess.ts';
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { assertOwnRequest } from '@vantora/runs/ownRequest.ts';
import { basename } from 'node:path';
import { gitTrustOf } from '../projects/gitTrustOf.ts';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import type { AgentService } from './agentService.ts';

/** A process that took the number later than the lock was made is another one. */
const startSlackMs = 2000;

/** What runs need to know of the folders that they work in. */
export function bindProjects(host: Host, agents: AgentService): void {
  const { choice, table } = agents;
  const histories = () => studioOf(host).histories;

  // Gives undefined when nobody holds the lock, when this process does, or when the owner is no
  // longer running, so a lock left behind by a dead process counts as no holder.
  async function holderOf(project: Folder) {
    const owner = await histories().ownerOf(project);
    if (!owner || owner.pid === process.pid) return undefined;
    // With a lock made at 10000, a process with the same number that started at 11500 is taken for
    // the owner, and one that started at 12500 is not.
    const row = (await listProcesses()).find(
      ({ pid, startedAt }) => pid === owner.pid && startedAt <= owner.lockedAt + startSlackMs,
    );
    if (!row) return undefined;
    const facts = await describeProcess(row);
    const closable = isOwnPreview(facts);
    const other = owner.url
      ? `another Vantora (${URL.canParse(owner.url) ? new URL(owner.url).host : owner.pid})`
      : basename(facts?.program ?? 'another program');
    return { ...owner, name: closable ? 'vantora preview' : other, closable };
  }

  agents.bind({
    gitEnvironment: (project) => gitTrustOf(host).environment(project),
    holderOf: (project) =>
      holderOf(project).then((holder) => holder && { name: holder.name, closable: holder.closable }),
    hearWrites: (job) =>
      hearRunWrites(job, {
        watch: projectsOf(host).watches.watch,
        isPersonWrite: histories().isPersonWrite,
        filesOf: async (project) => (await listFiles(project, isListed)).map(({ path }) => path),
        publish: table.publishSoon,
      }),
  });

  host.handlers.add({
    async 'agent:closeHoldingPreview'(event, id) {
      assertOwnRequest(table, event, id);
      const job = table.find(id);
      // The holder is looked up again, as it may have changed since the job noted it.
      const holder = job?.heldBy && (await holderOf(job.projectPath));
      if (!holder) return 'gone';
      return (await closeHistoryPreview(holder.pid, holder.lockedAt)) ? 'closed' : 'failed';
    },
  } satisfies Pick<Handlers<typeof agentBridge>, 'agent:closeHoldingPreview'>);

  // A request that a limit holds back goes again also when the app was closed meanwhile and its project is not opened.
  let known = '';
  host.cleanup.add(
    table.onEvent(({ job }) => {
      if (job.failure?.kind !== 'usage-limit') return;
      // Two held requests in one project give one entry.
      const held = [...new Set(table.all().flatMap(({ heldUntil, projectPath }) => (heldUntil ? [projectPath] : [])))];
      // Many events leave the list as it was, and those write nothing.
      if (known === held.join('\0')) return;
      known = held.join('\0');
      void choice
        .change((before) => ({ ...before, held }))
        .catch((failure: unknown) => noteError(failure, 'heldRequests'));
    }),
  );
  void host.mainWindow.opened
    .then(async () => {
      const { held } = await choice.read();
      // Set before the projects open, so that events with this same list do not save it again.
      known = held.join('\0');
      // A folder that fails its check does not keep the others from opening.
      await Promise.allSettled(held.map((project) => agents.checkProject(project).then(() => agents.open(project))));
      agents.held.look();
    })
    .catch((failure: unknown) => noteError(failure, 'heldRequests'));
}
