/*
 * Decides at launch whether this copy has services to sign in to. The backend handlers are added
 * in either case. With hosts, `connectAccount` is loaded and takes over; without them, the same
 * account requests are answered with null or a refusal, so pages need no case of their own for
 * missing handlers.
 */
import { openBackend } from '@vantora/account/backend.ts';
import { accountHosts } from '@vantora/account/wire/accountHosts.ts';
import type { accountBridge } from '@vantora/studio-contracts/bridge/areas/account.ts';
import type { backendBridge } from '@vantora/studio-contracts/bridge/areas/backend.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { reopen } from '../reopen.ts';

/** Who is signed in to the maker's services. A copy without any works alone: nobody is asked, and nothing of it shows. */
export async function installAccount(host: Host, env = process.env): Promise<void> {
  const { handlers, paths, quit } = host;
  let signOut = async () => undefined as void;
  const backend = openBackend({
    channel: CHANNEL,
    file: join(paths.data, 'backend.json'),
    // The arrow looks `signOut` up when called. Passed directly, it would stay the empty function
    // from above, even after `connectAccount` has supplied the real one.
    signOut: () => signOut(),
    async relaunch() {
      // The quit is begun first and awaited last, so `reopen` is called while the app is already
      // ending.
      const ending = quit.now();
      await reopen();
      await ending;
    },
  });
  handlers.add({
    'backend:get': backend.status,
    'backend:set': (_event, wanted) => backend.set(wanted),
  } satisfies Handlers<typeof backendBridge>);

  // A packaged app passes an empty environment, so variables have no say in its hosts.
  const hosts = accountHosts(paths.packaged ? {} : env, backend.run);
  if (hosts) {
    const { connectAccount } = await import('./connectAccount.ts');
    ({ signOut } = connectAccount(host, hosts, { env, isDeveloper: backend.run !== undefined }));
    return;
  }
  const alone = () => {
    throw new Refusal('This copy of Vantora is connected to no service, so nobody can sign in.');
  };
  handlers.add({
    'account:status': () => null,
    'account:pages': () => null,
    'account:signIn': alone,
    'account:cancelSignIn': alone,
    'account:signOut': alone,
    'account:signOutStops': alone,
  } satisfies Partial<Handlers<typeof accountBridge>>);
}
