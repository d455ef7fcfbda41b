/*
 * Builds the one avatar maker of the app on the payer and library of the voice service. The
 * maker's work is aborted at cleanup, and its changes and notices are passed on to the app.
 */
import { createAvatarMaker } from '@vantora/making/avatars/createAvatar.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { voicesOf } from './voiceService.ts';

/** Avatars of the person's own. */
export const avatarsOf = oncePerApp((host: Host) => {
  const { cleanup, emit, joints, paths } = host;
  const { avatars, payer } = voicesOf(host);
  const stop = new AbortController();
  cleanup.add(() => stop.abort());
  // The library forgets first, so a listener that reads again on the event does not get the old
  // list.
  const changed = () => {
    avatars.library.forget();
    emit('avatars:changed', undefined);
  };
  const maker = createAvatarMaker({
    ...{ changed, payer, records: paths.data, signal: stop.signal },
    serviceAddress: async () => (await joints.ask('account')?.access())?.address,
    notify: (notice) => joints.ask('notifyPerson')?.(notice, 'avatar_ready'),
  });
  return { maker, library: avatars.library };
});
