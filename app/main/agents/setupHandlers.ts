import type { SetupQuestion } from '@vantora/agent-runtime/agents/setup/agentSetup.ts';
import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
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
>;

/** From "no agent" to one that is installed and signed in. */
export function buildSetupHandlers(
  { engines, setup, updates }: Pick<AgentService, 'engines' | 'setup' | 'updates'>,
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
  };
}
