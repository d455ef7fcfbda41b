/*
 * Gives an agent's process its address and token for the maker's services and takes them back
 * afterwards. `open` issues them under a key and stores how to release them in `releases`; `close`
 * with the same key runs those releases. A bundled engine gets a model of its own on top of the
 * token.
 */
import type { RunEndpoints } from '@vantora/agents/commandLines/runOptions.ts';
import { factsOf } from '@vantora/agents/engines.ts';
import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import { originOf } from '@vantora/runs/originOf.ts';
import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import type { Host } from '../host.ts';
import type { ToolParts } from './toolParts.ts';

const noMedia = 'The person wants nothing made by Zentrik in this request.';
/** A model that thinks for longer has stopped to. */
const longestThoughtMs = 20 * 60_000;

/** The way of agents and of their scripts to the maker's services. There is none for a copy without these. */
export function createRunGateway(host: Host, { allowed, keyCards, runs }: ToolParts) {
  const releases = new Map<string, (() => void)[]>();

  return {
    /** `key`: stands for the agent's process. */
    async open(
      key: string,
      run: Pick<JobRecord, 'engine' | 'projectPath'>,
    ): Promise<Pick<RunEndpoints, 'env' | 'model'>> {
      // Without an account nothing is issued or stored, so a later `close` finds nothing to do.
      if (!host.joints.ask('account')) return {};
      // Looked up at each use, because the token is tied to the key and the job behind that key
      // can be absent or another one by then.
      const job = () => runs.jobOfTools(key);
      const { gatewayOf } = await import('../making/gatewayService.ts');
      const { address, issue, issueModel } = gatewayOf(host);
      const caller = {
        project: run.projectPath,
        order: () => job() && originOf(runs.table, job()!.id),
        lacks: (need: PayNeed) => void keyCards.show(job()?.id, need),
      };
      const { release, token } = issue({
        ...caller,
        forbidden: () => (job()?.noGeneration ? noMedia : undefined),
        // Falls back to the project known at opening when no job is found for the key.
        allowed: (action, work) => allowed(job()?.projectPath ?? run.projectPath, action, work),
      });
      // Stored before the model is issued, so that `close` can release the token even if the steps
      // below fail.
      releases.set(key, [release]);
      const env = { ZENTRIK_API_BASE: address(), ZENTRIK_API_KEY: token };
      // An engine without known facts is treated like one that is not bundled and gets the
      // environment alone.
      if (!factsOf(run.engine)?.bundled) return { env };
      const own = issueModel({
        ...caller,
        timed: (call) => runs.records.telemetry.noteModelCall(job()?.id ?? '', call),
        serving: () => runs.controls.serving(job()?.id ?? '', longestThoughtMs),
        pictureRefused: () => runs.controls.stopForRefusedImage(job()?.id ?? ''),
      });
      // Replaces the entry above, so the first release has to be named again or the token would
      // stay in force.
      releases.set(key, [release, own.release]);
      return { env, model: own.model };
    },
    close(key: string): void {
      for (const release of releases.get(key) ?? []) release();
      // Forgetting the key makes a second `close` do nothing, so no release runs twice.
      releases.delete(key);
    },
  };
}
