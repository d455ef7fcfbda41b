/*
 * Lets the person choose the agent from a menu and shows the current one on its button. The list
 * is read once when this is first drawn and again at each `onChosen`. Choosing only sends the id
 * away: the label changes when a later reading brings other rows, not by the click itself.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { useEffect, useState } from 'react';
import { noteError } from '../../frame/reports.ts';

/** Which agent makes the film. Nothing while none is known. */
export function AgentPick() {
  const [engines, setEngines] = useState<EngineRow[]>([]);
  useEffect(() => {
    const read = () =>
      desktop.agent.engines().then(
        ({ rows }) => setEngines(rows),
        (failure: unknown) => noteError(failure, 'home'),
      );
    void read();
    // What `onChosen` answers serves as the cleanup of the effect.
    return desktop.agent.onChosen(() => void read());
  }, []);

  const offered = engines.filter(({ runnable }) => runnable);
  // A selected engine is shown even if it is not runnable, though the menu then has no entry for
  // it. With none selected, the first runnable one stands in.
  const chosen = engines.find(({ selected }) => selected) ?? offered[0];
  if (!chosen) return null;
  return (
    <DropdownMenu
      trigger={
        <button
          type="button"
          className="flex h-home min-w-0 items-center gap-[5px] rounded-control px-2 text-read font-[520] text-ink-2 transition-colors hover:bg-hover hover:text-ink"
        >
          <Icon name="terminal" size={15} />
          <span className="truncate">{chosen.label}</span>
          <Icon name="chevronDown" size={12} />
        </button>
      }
    >
      <MenuRadioGroup
        label="Agent"
        value={chosen.id}
        onChange={(id: string) => void desktop.agent.chooseEngine(id, 'home')}
        options={offered.map(({ id, label }) => ({ value: id, label }))}
      />
    </DropdownMenu>
  );
}
