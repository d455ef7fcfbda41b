import { accountHosts } from '@vantora/account/wire/accountHosts.ts';
import type { accountBridge } from '@vantora/studio-contracts/bridge/areas/account.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Host } from '../host.ts';

/** Who is signed in to the maker's services. A copy without any works alone: nobody is asked, and nothing of it shows. */
export async function installAccount(host: Host, env = process.env): Promise<void> {
  const hosts = accountHosts(host.paths.packaged ? {} : env);
  if (hosts) {
    const { connectAccount } = await import('./connectAccount.ts');
    connectAccount(host, hosts, env);
    return;
  }
  const alone = () => {
    throw new Refusal('This copy of Vantora is connected to no service, so nobody can sign in.');
  };
  host.handlers.add({
    'account:status': () => null,
    'account:signIn': alone,
    'account:cancelSignIn': alone,
    'account:signOut': alone,
    'account:signOutStops': alone,
  } satisfies Partial<Handlers<typeof accountBridge>>);
}
