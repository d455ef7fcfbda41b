/*
 * Builds the menu that picks the agent, model, effort and fast mode for a project, or for Home
 * when `project` is null. The picks live in the `useAgentChoice` store: engine, model and effort
 * are derived from it on each render, and changes go back through `choosePick`. A second store,
 * `useModelAsk`, can force the menu open with a note while a request waits for a model; choosing
 * one or closing the menu clears that note.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { CheckboxMenuItem } from '@vantora/kit/popups/CheckboxMenuItem.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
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
import { shortName } from '../../composer/agents/shortName.ts';
import { updateAgent } from '../../composer/agents/updateAgent.ts';
import { openConnect } from '../../composer/connect/connectAgent.ts';
import { EffortRows, effortWords } from './EffortRows.tsx';
import { HeadChip } from './HeadChip.tsx';
import { ModelRows } from './ModelRows.tsx';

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
  // Outside a chat there is one button, which says all of it.
  const isAlone = project === null;
  const choice = useAgentChoice();
  const { note, sendNow } = useModelAsk();
  const [open, setOpen] = useState(false);
  const engine = engineInUse(choice, project);
  const pick = pickInUse(choice, project);
  // Falls back to `lastModels` while `models` has no entry for the engine, so the menu can list
  // something before `readModels` is done.
  const models = engine && (choice.models[engine.id] ?? choice.lastModels[engine.id]);
  const isGone = goneModel(choice, project) !== undefined;
  // Without a picked model the engine's default counts as chosen. A pick that is gone gives none,
  // so no other model is quietly shown in its place, and the effort and fast rows, which depend on
  // `model`, go too.
  const model = isGone ? undefined : models?.find(({ id, isDefault }) => (pick.model ? id === pick.model : isDefault));

  // An id rather than the engine object, so the effect doesn't run again when a new object with
  // the same id arrives. It waits for `known` and becomes undefined once the models are in.
  const unread = engine && choice.known && !choice.models[engine.id] ? engine.id : undefined;
  useEffect(() => {
    if (unread) void readModels(unread);
  }, [unread]);

  // A request does not wait for a choice that nobody can see.
  useEffect(() => () => useModelAsk.setState({ note: null }), []);

  // The menu is open while either `open` or a note says so. Closing must clear both, or a standing
  // note would keep it open.
  function turn(next: boolean) {
    setOpen(next);
    if (!next) useModelAsk.setState({ note: null });
  }

  // Having no engine means something only once the agents are known; before that the name says
  // that the search is still on.
  const name = engine?.label ?? (choice.known ? 'No agent yet' : 'Looking for agents');
  const efforts = model?.effortOptions ?? [];
  const effort = pick.effort && effortWords(pick.effort);
  const chooseEffort = (next: string | undefined) => choosePick({ effort: next }, project);
  // On Home the effort sits in a submenu and is told in the button's own words; in a chat it gets
  // a button of its own after `children`. Either menu appears only when the chosen model offers
  // efforts.
  return (
    <>
      <DropdownMenu
        aria-label="Agent"
        open={open || note !== null}
        onOpenChange={turn}
        trigger={
          <HeadChip
            data-agent-picker
            data-composer-pickers={isAlone ? 'collapsed' : 'full'}
            aria-label={`Agent: ${[name, isAlone && model?.name, isAlone && effort].filter(Boolean).join(', ')}`}
            title={isAlone ? model?.name : undefined}
            className={`text-ink! ${isAlone ? 'h-home! px-2! text-read' : ''}`}
          >
            <Icon name="terminal" size={15} />
            <span className={`truncate in-data-[folded~=agent]:hidden ${isAlone ? 'max-w-56' : 'max-w-32'}`}>
              {shortName(name)}
              {isAlone && effort && `, ${effort.toLowerCase()} effort`}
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
        {engine && models && (models.length > 1 || isGone) && (
          <ModelRows
            row={engine}
            models={models}
            chosen={model}
            isAsked={note !== null}
            onChoose={(id) => {
              choosePick({ model: id }, project);
              // Goes through `turn` instead of `setOpen`, since a note would otherwise hold the
              // menu open after the choice.
              turn(false);
            }}
          />
        )}
        {isAlone && efforts.length > 0 && (
          <Submenu label="Effort" value={effort}>
            <EffortRows value={pick.effort} options={efforts} onChange={chooseEffort} />
          </Submenu>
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
      {!isAlone && efforts.length > 0 && (
        <DropdownMenu
          aria-label="Effort"
          trigger={
            <HeadChip aria-label={`Effort: ${effort ?? 'not picked'}`}>
              <Icon name="speed" size={15} className="hidden in-data-[folded~=mode]:block" />
              <span className="flex items-center gap-1 in-data-[folded~=mode]:hidden">
                <span className="max-w-16 truncate">{effort ?? 'Effort'}</span>
                <Icon name="chevronDown" size={12} />
              </span>
            </HeadChip>
          }
        >
          <EffortRows label="How hard it thinks" value={pick.effort} options={efforts} onChange={chooseEffort} />
        </DropdownMenu>
      )}
    </>
  );
}
