/*
 * Joins the account to the rest of the app. It creates the account, passes each change on to other
 * parts and to the pages, provides the `account` joint for code in the main process, and answers
 * the pages' requests. The first reading of the account starts here without being awaited;
 * whatever needs its result waits for `known`. Signing out first stops the work that other parts
 * report through `accountWork`.
 */
import { createAccount } from '@vantora/account/account.ts';
import { keychainFor } from '@vantora/account/secrets/keychain.ts';
import { handBackFolder } from '@vantora/account/signIn/handBack.ts';
import { trackSignInEvents } from '@vantora/account/signIn/signInEvents.ts';
import { factsOf } from '@vantora/agents/engines.ts';
import type { AccountHosts } from '@vantora/account/wire/accountHosts.ts';
import type { AccountState, SignOutStops } from '@vantora/studio-contracts/account/accountState.ts';
import type { accountBridge } from '@vantora/studio-contracts/bridge/areas/account.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { Host } from '../host.ts';
import { withoutPerson } from '../bridge/tabScope.ts';
import { isPersonsPage } from '../server/isPersonsPage.ts';
import { createAccountWorkspaces } from './accountWorkspaces.ts';

const signInFirst = 'Sign in to Vantora with your Zentrik account first.';

interface ConnectedTo {
  env: NodeJS.ProcessEnv;
  /** To the services that are being worked on. */
  isDeveloper: boolean;
}

export function connectAccount(host: Host, hosts: AccountHosts, { env, isDeveloper }: ConnectedTo) {
  const { emit, handlers, joints, mainWindow, openExternal, paths, quit, shell } = host;
  let payer: string | null = null;
  const report = trackSignInEvents(track);

  // Pages see `dev` only in a developer's run; otherwise the field is absent rather than false.
  const onBackend = (state: AccountState): AccountState => (isDeveloper ? { ...state, dev: true } : state);

  // `account` is declared further down, so this may run only after `createAccount` has returned.
  function changed(state: AccountState) {
    report(state);
    joints.tell('account', state);
    // `payer` still holds the value of the last call. Going from null to `p1` announces the
    // projects anew, while a mere change of state with the same payer does not.
    if (payer !== account.payer()) emit('projects:changed', null);
    payer = account.payer();
    emit('account:event', onBackend(state));
  }

  openExternal.setDevBackend(() => !paths.packaged);
  const account = createAccount({
    hosts,
    folder: paths.data,
    keychain: keychainFor({ folder: paths.data, packaged: paths.packaged, env }),
    handBackFolder: handBackFolder(env),
    async openBrowser(address) {
      // Without a display the system's opener fails unheard. The page offers the link instead.
      if (!shell.can('windows')) throw new Refusal('There is no browser to open here.');
      await openExternal(address);
    },
    onChange: changed,
  });
  // A keychain that asks the person for a password must not keep the app from opening.
  const known = account.tell();

  // The listeners are asked at each call, because their counts change while the app runs.
  const work = () => joints.listeners('accountWork').map((ask) => ask());
  const stopWork = async () => {
    // Work with a count of 0 is not told to stop. The stops run side by side, and if one fails the
    // whole promise fails.
    await Promise.all(work().flatMap(({ count, stop }) => (count > 0 ? [stop()] : [])));
  };
  async function signOut() {
    // Work ends while the account is still there. If a stop fails, the person stays signed in.
    await stopWork();
    await account.signOut();
  }
  joints.provide('account', {
    // The state is looked at only after the first reading, so an early question is not answered
    // from a state that is still unread.
    signedIn: async () => (await known) && account.now().state === 'signed-in',
    signInFirst,
    // Callers compare with `undefined`, so a null from the account is turned into that.
    payer: () => account.payer() ?? undefined,
    userId() {
      const now = account.now();
      return now.state === 'signed-in' ? now.id : undefined;
    },
    async access({ fresh } = { fresh: false }) {
      const access = await account.access(undefined, fresh);
      return access && { address: access.zentrikApi, token: access.token };
    },
    readAccess: account.access,
    workspaces: createAccountWorkspaces(account, {
      isDeveloper,
      stopWork,
      // While nobody provides `cloudOwners`, the map is empty.
      owners: async () => joints.ask('cloudOwners')?.() ?? new Map<string, string>(),
    }),
    offersCloudExport: async () => true,
    backend: isDeveloper ? 'dev' : 'prod',
    // An engine that is unknown or not bundled gets no route, and the account is not even asked
    // for access.
    async findFastRoute(_name, engine) {
      // Only of requests whose words go to the maker anyway.
      const access = factsOf(engine)?.bundled ? await account.access() : undefined;
      const route = { model: 'claude-haiku-4-5', release: () => undefined };
      return access && { ...route, url: `${access.snipfoldApi}/v1/vantora/words`, token: access.token };
    },
  });

  handlers.add({
    async 'account:status'(event, notify) {
      // With `notify` the account is read anew through `tell`; otherwise the first reading is
      // awaited and the present state is returned.
      const state = onBackend(await (notify === true ? account.tell() : known.then(account.now)));
      // Other pages than the person's own get the state only after `withoutPerson`.
      return isPersonsPage(event) ? state : withoutPerson(state);
    },
    'account:signIn': async (_event, { chooseAccount, workspace } = {}) => {
      // The values come from a page: only a real `true` counts as wanting to choose, and a named
      // workspace is made a string.
      await account.signIn({ chooseAccount: chooseAccount === true, workspace: workspace && String(workspace) });
    },
    'account:cancelSignIn': () => account.cancelSignIn(),
    'account:signOut': signOut,
    'account:pages': () => ({
      apiKeys: `${hosts.site}/settings/api-keys`,
      credits: `${hosts.site}/settings/billing`,
      guidelines: `${hosts.site}/tos`,
    }),
    // Adds up what a sign-out would end. Two listeners of kind `runs` with counts 2 and 1 give
    // `runs: 3`. If several have words in `only`, the last one's are kept.
    async 'account:signOutStops'() {
      const stops: SignOutStops = { runs: 0, exports: 0 };
      for (const { count, kind, only } of work()) {
        stops[kind] += count;
        const words = await only?.();
        if (words) stops.run = words;
      }
      return stops;
    },
  } satisfies Partial<Handlers<typeof accountBridge>>);
  quit.step('work', 'settleAccount', account.settle);

  // The profile is refreshed only once the account is read and the window is open. Nobody waits
  // for this chain, so a failure is noted here instead of going unhandled.
  void Promise.all([known, mainWindow.opened])
    .then(account.refreshProfile)
    .catch((failure: unknown) => noteError(failure, 'accountProfile'));
  // `installAccount` passes this on to the backend, so that way out stops work first too.
  return { signOut };
}
