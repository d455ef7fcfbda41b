/*
 * Turns page calls about an agent's installation, sign-in, account and billing into calls on the
 * shared agent service. Setup steps run through `setup`, which hands back questions that are put
 * to the person in a dialog. A change of account or payer goes through `terms` first and
 * `termsChanged` second, because what is known of models, limits and engines belongs to the terms
 * before it. One usage probe is made here and shared by the calls of these handlers.
 */
import { engineLabel, factsOf, isEngine } from '@vantora/agents/engines.ts';
import { createUsageProbe } from '@vantora/agents/limits/usageProbe.ts';
import type { SetupQuestion } from '@vantora/agents/setup/agentSetup.ts';
import { setupStep } from '@vantora/studio-contracts/agents/setupStep.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { track } from '@vantora/system/reports/track.ts';
import { openTerminal } from '@vantora/agents/setup/openTerminal.ts';
import type { Host } from '../host.ts';
import type { AgentService } from './agentService.ts';
import type { AskPerson } from './askPerson.ts';

type Setup = Pick<
  Handlers<typeof agentBridge>,
  | 'agent:setup'
  | 'agent:setupJoin'
  | 'agent:setupRunning'
  | 'agent:cancelSetup'
  | 'agent:signInCode'
  | 'agent:signInLink'
  | 'agent:pasteSignInCode'
  | 'agent:openSignInPage'
  | 'agent:openTerminal'
  | 'agent:retryCodexSignIn'
  | 'agent:reinstall'
  | 'agent:updateAgent'
  | 'agent:updateOffer'
  | 'agent:usageLimits'
  | 'agent:beginAddAccount'
  | 'agent:finishAddAccount'
  | 'agent:switchAccount'
  | 'agent:setBilling'
>;

/** From "no agent" to one that is installed and signed in. */
export function buildSetupHandlers(
  { commands, engines, environment, fast, limits, models, setup, terms, updates }: AgentService,
  openExternal: Host['openExternal'],
  ask: AskPerson,
): Setup {
  const probeUsage = createUsageProbe();

  // `setup.run` gets this as its callback. Both texts are built from the question, but just the
  // one that fits its kind is shown; a kind other than 'install' is asked as a sign-in.
  function confirm({ sender }: CallEvent, { command, kind, label }: SetupQuestion): Promise<boolean> {
    const install = {
      message: `Install ${label}?`,
      detail: `Vantora downloads the installer from the maker of ${label} and runs it:\n\n${command}`,
      yes: 'Install',
    };
    const signIn = {
      message: `Sign in to ${label}?`,
      detail: `${label} opens your browser. You sign in there with your own account.`,
      yes: 'Sign in',
    };
    return ask(kind === 'install' ? install : signIn, sender);
  }

  /** A page that somebody else controls could have their key pay, and read along. */
  function confirmKey(sender: CallEvent['sender'], engine: string, key: string): Promise<boolean> {
    const label = engineLabel(engine);
    // The kind of sender is looked at before a question is put, so a call from elsewhere than an
    // app window cannot bring up the dialog at all.
    if (sender.kind !== 'window') throw new Refusal(`Enter an API key for ${label} in Settings.`);
    const detail = `It ends in ${key.slice(-4)}. The work of ${label} is paid with it from now on.`;
    return ask({ message: `Use this API key for ${label}?`, detail, yes: 'Use key' }, sender);
  }

  /** Another account, or another one who pays. */
  async function termsChanged(engine: string) {
    // Call this after the new terms are stored: the recheck would otherwise look at the old ones.
    // The models and this engine's limits are dropped before it.
    models.forget();
    limits.forget(engine);
    // An id that `isEngine` does not know becomes undefined, and the recheck then runs without a
    // name, as it does after a setup step.
    await Promise.all([fast.endIdle(), engines.recheck(isEngine(engine) ? engine : undefined)]);
  }

  return {
    async 'agent:setup'(event, step) {
      const result = await setup.run(String(step), (question) => confirm(event, question));
      if (result.ok) models.forget();
      // A failed step is followed by a recheck too, since it can have changed something before it
      // failed. A cancelled one is not.
      if (!result.cancelled) await engines.recheck();
      return result;
    },
    'agent:setupJoin': (_event, step) => setup.join(step),
    'agent:setupRunning': () => setup.running(),
    'agent:cancelSetup': () => setup.cancel(),
    'agent:signInCode': () => setup.signInCode(),
    'agent:signInLink': () => setup.signInLink(),
    'agent:pasteSignInCode': (_event, code) => setup.paste(String(code)),
    async 'agent:openSignInPage'() {
      const address = await setup.signInLink();
      if (!address) return false;
      // A failure to open becomes false instead of a failed call, and `setup` hears of either
      // result. Without a link it hears nothing.
      const isOpen = await openExternal(address).then(
        () => true,
        () => false,
      );
      setup.noteOpened(isOpen);
      return isOpen;
    },
    'agent:openTerminal': () => openTerminal(),
    'agent:updateAgent': (_event, engine) => updates.update(engine),
    'agent:updateOffer': (_event, engine) => updates.offer(engine),
    'agent:retryCodexSignIn': () => setup.retry(setupStep('sign-in', 'codex')),
    'agent:reinstall': () => commands.prepareAgain().then(() => true),
    async 'agent:usageLimits'() {
      const known = limits.read();
      // At most one engine is probed per call: the first that is ready, can tell its usage and has
      // no windows held. When two qualify, the second one's windows are not part of this answer.
      const unknown = (await engines.rows()).find(
        ({ id, state }) => factsOf(id)?.tellsUsage && state === 'ready' && !known[id]?.windows.length,
      );
      if (!unknown) return known;
      const { id } = unknown;
      // The engine's terms are laid over the environment first, so that the probe asks for the
      // account in use.
      const windows = await probeUsage(await terms.apply(id, await environment.get()), { wait: true });
      // Other engines keep their entries, and this one keeps its other fields; its windows alone
      // are replaced, in a copy made for this answer.
      return { ...known, [id]: { ...known[id], windows } };
    },
    'agent:beginAddAccount': (_event, engine) => terms.accounts.begin(engine),
    async 'agent:finishAddAccount'(_event, engine, added) {
      // Anything but a plain true from the page counts as not added. The terms are treated as
      // changed in both cases.
      await terms.accounts.finish(engine, added === true, await environment.get());
      await termsChanged(engine);
    },
    async 'agent:switchAccount'(_event, engine, id) {
      await terms.accounts.switchTo(engine, String(id));
      await termsChanged(engine);
    },
    async 'agent:setBilling'({ sender }, engine, choice, key = '') {
      // The check stands before the question, so the person is not asked about a choice that it
      // rejects.
      await terms.billing.check(engine, choice, key);
      // A missing key or one of mere spaces brings no question. Null tells the page that the
      // person said no, and nothing has been set by then.
      if (key.trim() && !(await confirmKey(sender, engine, key.trim()))) return null;
      // `set` gives back the choice that held before, which the report and the page both need;
      // after this call it could no longer be read.
      const before = await terms.billing.set(engine, choice, key);
      track('desktop_agent_billing_switched', { agent: engine, from: before, to: choice });
      await termsChanged(engine);
      return before;
    },
  };
}
