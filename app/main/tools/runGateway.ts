import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import { originOf } from '@vantora/runs/originOf.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Host } from '../host.ts';
import { gatewayOf } from '../making/gatewayService.ts';
import type { ToolParts } from './toolParts.ts';

const noMedia = 'The person wants nothing made by Zentrik in this request.';

/** The way of agents' own programs to the maker's services. There is none for a copy without these. */
export function createRunGateway(host: Host, { allowed, keyCards, runs }: ToolParts) {
  const releases = new Map<string, () => void>();

  return {
    /** The variables by which the programs of an agent process find it. `key`: stands for the process. */
    open(key: string, project: Folder): Record<string, string> {
      if (!host.joints.ask('account')) return {};
      const job = (): JobRecord | undefined => runs.jobOfTools(key);
      const { address, grants } = gatewayOf(host);
      const { release, token } = grants.issue({
        project,
        order: () => job() && originOf(runs.table, job()!.id),
        forbidden: () => (job()?.noGeneration ? noMedia : undefined),
        allowed: (action, work) => allowed(job()?.projectPath ?? project, action, work),
        lacks: (need) => void keyCards.show(job()?.id, need),
      });
      releases.set(key, release);
      return { ZENTRIK_API_BASE: address, ZENTRIK_API_KEY: token };
    },
    close(key: string): void {
      releases.get(key)?.();
      releases.delete(key);
    },
  };
}
