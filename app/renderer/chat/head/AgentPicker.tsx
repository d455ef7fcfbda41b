import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { CheckboxMenuItem } from '@vantora/kit/popups/CheckboxMenuItem.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState, type ReactNode } from 'react';
import {
  choosePick,
  engineInUse,
  goneModel,
  pickInUse,
  readModels,
  removeAgent,
  useAgentChoice,
} from '../../composer/agents/agentChoice.ts';
import { AgentOptions, LookAgainItem } from '../../composer/agents/AgentOptions.tsx';
import { useModelAsk } from '../../composer/agents/modelAsk.ts';
import { updateAgent } from '../../composer/agents/updateAgent.ts';
import { openConnect } from '../../composer/connect/connectAgent.ts';
import { HeadChip } from './HeadChip.tsx';

const effortWords: Record<string, string> = {
  low: 'Low',
  medium: 'Medium',
  high: 'High',
  xhigh: 'Extra high',
  max: 'Maximum',
};

interface AgentPickerProps {
  project: Folder | null;
  children?: ReactNode;
  more?: ReactNode;
}

/**
 * The agent, its model and how hard it thinks: what the next request runs with. `project` is none on Home; `children`
 * stand behind the agent's name, `more` in its menu.
 */
export function AgentPicker({ children, more, project }: AgentPickerProps) {
  const size = project === null ? 'h-home! px-2! text-read' : '';
  const choice = useAgentChoice();
  const { note, sendNow } = useModelAsk();
  const [open, setOpen] = useState(false);
  const engine = engineInUse(choice, project);
  const pick = pickInUse(choice, project);
  const models = engine && (choice.models[engine.id] ?? choice.lastModels[engine.id]);
  const isGone = goneModel(choice, project) !== undefined;
  const model = isGone ? undefined : models?.find(({ id, isDefault }) => (pick.model ? id === pick.model : isDefault));

  const unread = engine && choice.known && !choice.models[engine.id] ? engine.id : undefined;
  useEffect(() => {
    if (unread) void readModels(unread);
  }, [unread]);

  // A request does not wait for a choice that nobody can see.
  useEffect(() => () => useModelAsk.setState({ note: null }), []);

  function turn(next: boolean) {
    setOpen(next);
    if (!next) useModelAsk.setState({ note: null });
  }

  const name = engine?.label ?? (choice.known ? 'No agent yet' : 'Looking for agents');
  const effort = effortWords[pick.effort ?? ''] ?? pick.effort ?? 'Effort';
  return (
    <>
      <DropdownMenu
        aria-label="Agent"
        open={open || note !== null}
        onOpenChange={turn}
        trigger={
          <HeadChip data-agent-picker aria-label={`Agent: ${name}`} className={`text-ink! ${size}`}>
            <Icon name="terminal" size={15} />
            <span className="max-w-32 truncate in-data-[folded~=agent]:hidden">
              {name.replace(/ (?:Code|CLI)$/, '')}
            </span>
            <Icon name="chevronDown" size={12} />
          </HeadChip>
        }
      >
        {note && (
          <p role="status" className="max-w-56 px-[9px] py-1.5 text-waiting">
            {note}
          </p>
        )}
        {note && sendNow && (
          <MenuItem icon={<Icon name="arrowUp" size={15} />} onClick={sendNow}>
            Send it now
          </MenuItem>
        )}
        <AgentOptions project={project} />
        {models && (models.length > 1 || isGone) && (
          <MenuRadioGroup
            label="Model"
            value={model?.id ?? ''}
            onChange={(id: string) => {
              choosePick({ model: id }, project);
              if (note) turn(false);
            }}
            options={models.map(({ id, name: label }) => ({ value: id, label }))}
          />
        )}
        {model?.fast && (
          <CheckboxMenuItem checked={pick.fast === true} onCheckedChange={(fast) => choosePick({ fast }, project)}>
            Fast
          </CheckboxMenuItem>
        )}
        {engine && <MenuSeparator />}
        <MenuItem icon={<Icon name="plus" size={15} />} onClick={() => openConnect({ project })}>
          Connect an agent
        </MenuItem>
        {engine && (
          <MenuItem
            icon={<Icon name={engine.custom ? 'trash' : 'update'} size={15} />}
            onClick={() => void (engine.custom ? removeAgent(engine.id) : updateAgent(engine.id))}
          >
            {engine.custom ? 'Remove' : 'Update'} {engine.label}
          </MenuItem>
        )}
        <LookAgainItem />
        {more}
      </DropdownMenu>
      {children}
      {model && model.effortOptions.length > 0 && (
        <DropdownMenu
          aria-label="Effort"
          trigger={
            <HeadChip aria-label={pick.effort ? `Effort: ${effort}` : effort} className={size}>
              <Icon name="speed" size={15} className="hidden in-data-[folded~=mode]:block" />
              <span className="flex items-center gap-1 in-data-[folded~=mode]:hidden">
                {effort}
                <Icon name="chevronDown" size={12} />
              </span>
            </HeadChip>
          }
        >
          <MenuRadioGroup
            label="How hard it thinks"
            value={pick.effort ?? ''}
            onChange={(next: string) => choosePick({ effort: next || undefined }, project)}
            options={[
              { value: '', label: 'As the agent likes' },
              ...model.effortOptions.map((one) => ({ value: one, label: effortWords[one] ?? one })),
            ]}
          />
        </DropdownMenu>
      )}
    </>
  );
}
