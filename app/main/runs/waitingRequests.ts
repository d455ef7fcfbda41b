/*
 * Keeps requests that cannot go ahead from being stuck. A handler closes the history preview that
 * holds a request's project, a listener on the run table saves which projects have requests held
 * until a later time, and once the main window has opened the saved projects are checked and
 * opened before `heldBack.look()` runs. The listener and the opening share `known`, the list as
 * last read or written.
 */
import { closeHistoryPreview } from '@vantora/projects/previewProcesses.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { assertOwnRequest } from '@vantora/runs/ownRequest.ts';
import { agentsOf } from '../agents/agentService.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import { projectsOf } from '../projects/projectService.ts';
import type { RunService } from './runService.ts';
import { findHolder } from '@vantora/runs/projectHolder.ts';

/** Requests that wait: for another program to let go of their project, or for a limit to end. */
export function followWaitingRequests(host: Host, { held: heldBack, open, table }: RunService): void {
  const { choice } = agentsOf(host);
  const { check } = projectsOf(host).open;

  host.handlers.add({
    async 'agent:closeHoldingPreview'(event, id) {
      assertOwnRequest(table, event, id);
      const job = table.find(id);
      // The holder is looked up at the moment of asking, as the one noted in `heldBy` may have
      // left since; then the answer is 'gone'.
      const holder = job?.heldBy && (await findHolder(studioOf(host).histories, job.projectPath));
      if (!holder) return 'gone';
      return (await closeHistoryPreview(holder.pid, holder.lockedAt)) ? 'closed' : 'failed';
    },
  } satisfies Pick<Handlers<typeof agentBridge>, 'agent:closeHoldingPreview'>);

  // A request that a limit holds back goes again also when the app was closed meanwhile and its project is not opened.
  let known = '';
  host.cleanup.add(
    table.onEvent(({ job }) => {
      if (job.failure?.kind !== 'usage-limit') return;
      // Jobs without `heldUntil` add an empty array and vanish; two held requests for /film and
      // one for /tour give ['/film', '/tour'].
      const held = [...new Set(table.all().flatMap(({ heldUntil, projectPath }) => (heldUntil ? [projectPath] : [])))];
      // A path cannot contain a NUL character, so joined lists of paths are equal only if the
      // lists are.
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
      // Set before the projects are opened, so that events during the opening do not write the
      // same list back.
      known = held.join('\0');
      // One project that fails its check or does not open keeps neither the others nor the look
      // afterwards from happening.
      await Promise.allSettled(held.map((project) => check(project).then(open)));
      heldBack.look();
    })
    .catch((failure: unknown) => noteError(failure, 'heldRequests'));
}
