import { accountHosts } from '@vantora/account/wire/accountHosts.ts';
import type { flagsBridge } from '@vantora/studio-contracts/bridge/areas/flags.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { FlagAnswer } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { type FlagDetails, startFlagService } from '@vantora/system/flags/flagService.ts';
import { flagValues } from '@vantora/system/flags/flags.ts';
import { readInstallId } from '@vantora/system/reports/installId.ts';
import { join } from 'node:path';
import manifest from '../../../package.json' with { type: 'json' };
import type { Host } from '../host.ts';

/** Pages go by the same flags as the main process. */
export async function installFlags({ cleanup, emit, handlers, joints, paths }: Host) {
  let details: FlagDetails = {};
  const answer = (): FlagAnswer => ({
    flags: flagValues(),
    launchBanners: [],
    referenceExamples: [],
    experiments: Object.fromEntries(Object.entries(details).map(([name, { variant }]) => [name, variant ?? null])),
  });
  handlers.add({ 'flags:read': answer } satisfies Handlers<typeof flagsBridge>);

  const host = accountHosts(paths.packaged ? {} : process.env)?.api;
  if (!host) return;
  const install = await readInstallId(paths.data);
  const service = await startFlagService({
    host,
    file: join(paths.data, 'flags-answer.json'),
    build: manifest.version,
    properties: { channel: CHANNEL.id, app_version: manifest.version, os: process.platform },
    identity: () => (joints.ask('mayTellWords')?.() ? install : undefined),
    onChange(next) {
      details = next;
      emit('flags:changed', answer());
    },
  });
  let email: string | undefined;
  joints.hear('account', (account) => {
    const now = account.state === 'signed-in' && account.email ? account.email : undefined;
    if (now !== email) void service.askFor({ email: (email = now) });
  });
  cleanup.add(service.stop);
}
