import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { CheckboxMenuItem } from '@vantora/kit/popups/CheckboxMenuItem.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, type ComponentPropsWithRef } from 'react';
import { openConnect } from '../../composer/connect/connectAgent.ts';
import { updateAgent } from '../../composer/agents/updateAgent.ts';
import {
  checkAgents,
  chooseEngine,
  choosePick,
  engineInUse,
  pickInUse,
  readModels,
  useAgentChoice,
} from '../../composer/agents/agentChoice.ts';

const effortWords: Record<string, string> = {
  low: 'Low',
  medium: 'Medium',
  high: 'High',
  xhigh: 'Extra high',
  max: 'Maximum',
};

/** The agent, its model and how hard it thinks: what the next request runs with. `project` is none on Home. */
export function AgentPicker({ project }: { project: Folder | null }) {
  const size = project === null ? 'h-home text-read' : 'h-tool text-tool';
  const choice = useAgentChoice();
  const engine = engineInUse(choice, project);
  const pick = pickInUse(choice, project);
  const models = (engine && choice.models[engine.id]) ?? [];
  const model = models.find(({ id }) => id === pick.model) ?? models.find(({ isDefault }) => isDefault);

  useEffect(() => {
    if (engine) void readModels(engine.id);
  }, [engine]);

  const installed = choice.engines.filter((row) => row.installed);
  if (!choice.known) return null;
  return (
    <>
      <DropdownMenu
        aria-label="Agent"
        trigger={
          <HeadChip className={`text-ink ${size}`}>
            <Icon name="terminal" size={15} />
            <span className="truncate">{engine?.label ?? 'No agent yet'}</span>
            <Icon name="chevronDown" size={12} />
          </HeadChip>
        }
      >
        {installed.length > 0 && (
          <MenuRadioGroup
            label="Agent"
            value={engine?.id ?? ''}
            onChange={(id: string) => void chooseEngine(id, project, project === null ? 'home' : 'composer')}
            options={installed.map((row) => ({
              value: row.id,
              label: <EngineName row={row} />,
              disabled: !row.runnable,
            }))}
          />
        )}
        {models.length > 1 && (
          <MenuRadioGroup
            label="Model"
            value={model?.id ?? ''}
            onChange={(id: string) => choosePick({ model: id }, project)}
            options={models.map(({ id, name }) => ({ value: id, label: name }))}
          />
        )}
        {model?.fast && (
          <CheckboxMenuItem checked={pick.fast === true} onCheckedChange={(fast) => choosePick({ fast }, project)}>
            Fast
          </CheckboxMenuItem>
        )}
        {installed.length > 0 && <MenuSeparator />}
        <MenuItem icon={<Icon name="plus" size={15} />} onClick={() => openConnect({ project })}>
          Connect an agent
        </MenuItem>
        {engine && !engine.custom && (
          <MenuItem icon={<Icon name="update" size={15} />} onClick={() => void updateAgent(engine.id)}>
            Update {engine.label}
          </MenuItem>
        )}
        <MenuItem
          icon={<Icon name="rerun" size={15} />}
          closeOnClick={false}
          disabled={choice.checking}
          onClick={() => void checkAgents()}
        >
          {choice.checking ? 'Looking for agents' : 'Look for agents again'}
        </MenuItem>
      </DropdownMenu>
      {model && model.effortOptions.length > 0 && (
        <DropdownMenu
          aria-label="Effort"
          trigger={
            <HeadChip className={`text-ink-2 ${size}`}>
              {effortWords[pick.effort ?? ''] ?? pick.effort ?? 'Effort'}
              <Icon name="chevronDown" size={12} />
            </HeadChip>
          }
        >
          <MenuRadioGroup
            label="How hard it thinks"
            value={pick.effort ?? ''}
            onChange={(effort: string) => choosePick(effort ? { effort } : { effort: undefined }, project)}
            options={[
              { value: '', label: 'As the agent likes' },
              ...model.effortOptions.map((effort) => ({ value: effort, label: effortWords[effort] ?? effort })),
            ]}
          />
        </DropdownMenu>
      )}
    </>
  );
}

function EngineName({ row: { label, startError, state } }: { row: EngineRow }) {
  const problem = startError ? 'will not start' : state === 'signed-out' ? 'not signed in' : '';
  return (
    <>
      {label}
      {problem && <span className="text-ink-3">{problem}</span>}
    </>
  );
}

function HeadChip({ className, ...rest }: ComponentPropsWithRef<'button'>) {
  return (
    <button
      type="button"
      {...rest}
      className={`flex min-w-0 items-center gap-[5px] rounded-control px-[7px] font-medium transition-colors hover:bg-hover hover:text-ink active:bg-press ${className}`}
    />
  );
}
