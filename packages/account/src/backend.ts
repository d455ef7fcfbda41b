import type { BackendState } from '@vantora/studio-contracts/bridge/areas/backend.ts';
import type { ReleaseChannel } from '@vantora/studio-contracts/channel.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { readKeptNow } from '@vantora/system/files/keptRecord.ts';

interface BackendParts {
  file: string;
  channel: Pick<ReleaseChannel, 'id' | 'developerBackend'>;
  signOut: () => Promise<unknown>;
  relaunch: () => Promise<unknown>;
}

/** Builds for trying things out can use the services that are being worked on. Changing over is a new start of the app. */
export function openBackend({ channel: { developerBackend, id }, file, relaunch, signOut }: BackendParts) {
  const isOffered = id === 'canary';
  const wantsDeveloper = isOffered && developerBackend && readKeptNow(file, {}).backend === 'dev';
  const run = wantsDeveloper ? developerBackend : undefined;
  const running = run ? 'dev' : 'prod';
  let chosen: BackendState['chosen'] = running;
  const status = (): BackendState | null =>
    isOffered ? { running, chosen, devAvailable: developerBackend !== undefined } : null;

  return {
    /** The developers' services, when this launch uses them. */
    run,
    status,
    async set(wanted: unknown): Promise<BackendState | null> {
      const isKnown = wanted === 'prod' || (wanted === 'dev' && developerBackend !== undefined);
      if (!isOffered || !isKnown || wanted === chosen) return status();
      await signOut();
      await writeJson(file, { backend: wanted });
      chosen = wanted;
      await relaunch();
      return status();
    },
  };
}
