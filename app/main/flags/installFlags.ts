import type { flagsBridge } from '@vantora/studio-contracts/bridge/areas/flags.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { flagValues } from '@vantora/system/flags/flags.ts';
import type { Host } from '../host.ts';

/** Pages go by the same flags as the main process. */
export function installFlags({ handlers }: Host) {
  handlers.add({
    'flags:read': () => ({ flags: flagValues(), launchBanners: [], referenceExamples: [], experiments: {} }),
  } satisfies Handlers<typeof flagsBridge>);
}
