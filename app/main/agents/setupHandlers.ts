import { engineLabel } from '@vantora/agent-runtime/agents/engines.ts';
import type { SetupQuestion } from '@vantora/agent-runtime/agents/setup/agentSetup.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { track } from '@vantora/system/reports/track.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import type { Host } from '../start/host.ts';
import type { AgentService } from './agentService.ts';
import { openTerminal } from './openTerminal.ts';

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
  { environment, engines, limits, setup, terms, updates }: AgentService,
  { openExternal, shell }: Pick<Host, 'openExternal' | 'shell'>,
): Setup {
  /**
   * A window's page cannot press for the person: the question is the system's own. A browser tab has no window to ask
   * on; its link is the person's alone, and the page has shown what will run beside the button.
   */
  async function confirm({ sender }: CallEvent, { command, kind, label }: SetupQuestion): Promise<boolean> {
    if (sender.kind === 'tab') return sender.projectPath === undefined;
    const window = shell.windows.all().find(({ id }) => id === sender.windowId);
    const installs = kind === 'install';
    const { button } = await inDialog(() =>
      shell.dialogs.message({
        kind: 'question',
        message: installs ? `Install ${label}?` : `Sign in to ${label}?`,
        detail: installs
          ? `Vantora downloads the installer from the maker of ${label} and runs it:\n\n${command}`
          : `${label} opens your browser. You sign in there with your own account.`,
        buttons: ['Cancel', installs ? 'Install' : 'Sign in'],
        cancel: 0,
        ...(window && { window }),
      }),
    );
    return button === 1;
  }

  /** A page that somebody else controls could have their key pay, and read along. */
  async function confirmKey(sender: CallEvent['sender'], engine: string, key: string): Promise<boolean> {
    const label = engineLabel(engine);
    const window = sender.kind === 'window' && shell.windows.all().find(({ id }) => id === sender.windowId);
    if (!window) throw new Refusal(`Enter an API key for ${label} in Settings.`);
    const { button } = await inDialog(() =>
      shell.dialogs.message({
        kind: 'question',
        message: `Use this API key for ${label}?`,
        detail: `It ends in ${key.slice(-4)}. The work of ${label} is paid with it from now on.`,
        buttons: ['Cancel', 'Use key'],
        cancel: 0,
        window,
      }),
    );
    return button === 1;
  }

  return {
    async 'agent:setup'(event, step) {
      const result = await setup.run(String(step), (question) => confirm(event, question));
      if (result.ok) await engines.recheck();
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
      return openExternal(address).then(
        () => true,
        () => false,
      );
    },
    'agent:openTerminal': () => openTerminal(),
    'agent:updateAgent': (_event, engine) => updates.update(engine),
    async 'agent:updateOffer'(_event, engine) {
      const behind = await updates.isBehind(engine);
      return { state: behind ? 'behind' : 'current', version: { behind } };
    },
    'agent:usageLimits': () => limits.read(),
    'agent:beginAddAccount': (_event, engine) => terms.accounts.begin(engine),
    async 'agent:finishAddAccount'(_event, engine, added) {
      await terms.accounts.finish(engine, added === true, await environment.get());
      await engines.recheck();
    },
    async 'agent:switchAccount'(_event, engine, id) {
      await terms.accounts.switchTo(engine, String(id));
      await engines.recheck();
    },
    async 'agent:setBilling'({ sender }, engine, choice, key = '') {
      if (key.trim() && !(await confirmKey(sender, engine, key.trim()))) return null;
      const before = await terms.billing.set(engine, choice, key);
      track('desktop_agent_billing_switched', { agent: engine, from: before, to: choice });
      await engines.recheck();
      return before;
    },
  };
}
