/*
 * Draws the menu for changing agent, the item that looks for agents again, and the button that
 * opens both while the agent in use has a problem. The components read the shared useAgentChoice
 * store. A press goes through `choose`, which settles by the state of the connect card whether the
 * choice is simply stored or taken over by that card. `onChosen` runs once that promise resolves,
 * also when chooseEngine answers false.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { takeAgent } from '../connect/connectAgent.ts';
import { useConnect } from '../connect/connectStore.ts';
import { focusComposer } from '../draft/inlineComposer.ts';
import { checkAgents, chooseEngine, engineInUse, useAgentChoice } from './agentChoice.ts';
import { engineProblem } from './engineProblem.ts';

/** The agents on this computer, as rows of a menu. */
export function AgentOptions({ onChosen, project }: { project: Folder | null; onChosen?: () => void }) {
  const choice = useAgentChoice();
  // An installed agent that is not runnable stays in the list, disabled and with its reason; one
  // that is not installed gets no row.
  const installed = choice.engines.filter((row) => row.installed);
  if (installed.length === 0) return null;
  // engineInUse puts `pressed` first, so the mark moves to a runnable agent at once, before the
  // main process has answered.
  return (
    <MenuRadioGroup
      label="Agent"
      value={engineInUse(choice, project)?.id ?? ''}
      onChange={(id: string) => void choose(id, project).then(onChosen)}
      options={installed.map((row) => ({
        value: row.id,
        disabled: !row.runnable,
        label: (
          <span title={engineProblem(row)} className="flex gap-2">
            {row.label}
            {engineProblem(row) && (
              <span className="text-ink-3">{row.runnable ? 'not signed in' : 'will not start'}</span>
            )}
          </span>
        ),
      }))}
    />
  );
}

/** A card that holds a request for another agent goes on with this one. */
async function choose(id: string, project: Folder | null): Promise<unknown> {
  const card = useConnect.getState();
  // The card counts only while it stands in the chat for this same project; otherwise this is an
  // ordinary choice.
  if (card.place !== 'chat' || card.project !== project)
    return chooseEngine(id, project, project === null ? 'home' : 'composer');
  // Not awaited: takeAgent is called without waiting for the cancelled sign-in.
  if (card.step === 'signing-in') void desktop.agent.cancelSetup();
  return takeAgent(id, 'composer');
}

export function LookAgainItem() {
  const checking = useAgentChoice((choice) => choice.checking);
  return (
    <MenuItem
      icon={<Icon name="rerun" size={15} />}
      closeOnClick={false}
      disabled={checking}
      onClick={() => void checkAgents()}
    >
      {checking ? 'Looking for agents' : 'Look for agents again'}
    </MenuItem>
  );
}

/** Beside the send button, while the chosen agent cannot take a request and another one could. */
export function SwitchAgentButton({ project }: { project: Folder }) {
  // With Claude signed out and Codex ready this gives Claude's two sentences; with both signed out
  // `some` is false and there is no button. The result is a string, so the button renders anew
  // only when the sentence changes.
  const problem = useAgentChoice((choice) => {
    const row = engineInUse(choice, project);
    return row && choice.engines.some((other) => !engineProblem(other)) ? engineProblem(row) : undefined;
  });
  if (!problem) return null;
  return (
    <DropdownMenu
      side="top"
      align="end"
      aria-label="Switch agent"
      trigger={
        <Button size="tool" data-switch-agent title={problem}>
          Switch agent
        </Button>
      }
    >
      <AgentOptions project={project} onChosen={focusComposer} />
      <MenuSeparator />
      <LookAgainItem />
    </DropdownMenu>
  );
}
