import type { Harness } from '@vantora/agents/harness/modProfile.ts';
import { warmQuor } from '@vantora/agents/harness/warmQuor.ts';
import { agentPackPrefetch } from '@vantora/tools/packs/agentPackPrefetch.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { readPackList, thisComputer } from '@vantora/system/packs/packList.ts';
import { ensureRuntime } from '@vantora/system/packs/runtimes.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { APP_VERSION } from '../vantoraCli.ts';
import type { Host } from '../host.ts';
import type { Account } from '../joints.ts';

interface OwnAgentParts extends Pick<Harness, 'vantora' | 'renamed'> {
  paths: Host['paths'];
  env: NodeJS.ProcessEnv;
  account: () => Pick<Account, 'payer'> | undefined;
  /** The makers' own switch. */
  vodi: { isOn: () => boolean; isStaff: () => boolean };
}

/** The app's agent package, and who is offered what is in it. */
export function createOwnAgent({ account, env, paths, vodi, ...parts }: OwnAgentParts) {
  const given = paths.packaged ? undefined : env.VANTORA_AGENT_LAUNCHER;
  const launcher = () => [given ?? join(paths.resources, 'agent', 'launcher.mjs')].find(existsSync);

  const packs = {
    VANTORA_DESKTOP_DATA: paths.data,
    VANTORA_RESOURCES: paths.resources,
    VANTORA_PACK_LIST: env.VANTORA_PACK_LIST,
  };
  /** Whether this version may download the package, where the app came without it. */
  let isNamed = false;
  readPackList(packs).then(
    (list) => (isNamed = list?.runtimes.agent?.[thisComputer] !== undefined),
    (failure: unknown) => noteError(failure, 'agentPack'),
  );
  const isFetched = () => !launcher() && isNamed;
  const isOffered = () => account()?.payer() !== undefined && (vodi.isStaff() || flagNow('desktop-quor') === true);

  const pack = agentPackPrefetch({
    ensure: async (signal) => join(await ensureRuntime('agent', { env: packs, signal }), 'launcher.mjs'),
    wanted: () => isOffered() && isFetched(),
    warn: console.warn,
  });

  const harness: Harness = {
    ...parts,
    launcher: async (signal) => (isFetched() ? pack.forRun(signal) : launcher()),
    quorOffered: isOffered,
    quorHome: join(paths.data, 'quor'),
    // Whoever names a launcher of their own wants to see it work.
    profileOn: () => given !== undefined || vodi.isOn(),
  };

  return {
    harness,
    async prefetchAfter(quiet: Promise<unknown>): Promise<void> {
      await pack.startAfter(quiet);
      // A package that could not be fetched has been told of; its first run tries again.
      const ready = isOffered() && (await harness.launcher(new AbortController().signal).catch(() => undefined));
      if (!ready) return;
      const warmUp = {
        build: APP_VERSION,
        home: join(paths.data, 'quor'),
        launcher: ready,
        vantora: parts.vantora,
        env,
      };
      await warmQuor(warmUp).catch((failure: unknown) => noteError(failure, 'warmQuor'));
    },
    isListed: () => isOffered() && (launcher() !== undefined || isFetched()),
  };
}
