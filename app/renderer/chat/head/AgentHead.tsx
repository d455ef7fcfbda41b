import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { SkillsButton } from '../skills/SkillsButton.tsx';
import { openChat, startChat, useChats } from '../runs/chats.ts';
import { useRuns } from '../runs/runList.ts';
import { AgentPicker } from './AgentPicker.tsx';
import { ContextRing } from './ContextRing.tsx';

/** Who the person speaks with, and in which chat. */
export function AgentHead({ project }: { project: Folder }) {
  const engine = useAgentChoice((choice) => engineInUse(choice, project)?.id);
  return (
    <div data-agent-head className="@container flex h-[34px] flex-none items-center px-2">
      <AgentPicker project={project} />
      <ContextRing project={project} engine={engine} />
      <span className="flex-1" />
      {engine && <SkillsButton key={engine} project={project} engine={engine} />}
      <ChatsMenu project={project} />
    </div>
  );
}

const firstChat = 'first';

function ChatsMenu({ project }: { project: Folder }) {
  const { current, starts } = useChats();
  const isEmpty = useRuns(({ runs }) => runs.size === 0);
  const [names, setNames] = useState<ReadonlyMap<string, string>>(new Map());
  return (
    <DropdownMenu
      align="end"
      aria-label="Chats"
      onOpenChange={(open) => open && setNames(chatNames(useRuns.getState().runs.values()))}
      trigger={
        <IconButton size="tool" label="Chats" disabled={isEmpty && starts.length === 0}>
          <Icon name="chat" />
        </IconButton>
      }
    >
      <MenuItem icon={<Icon name="plus" size={15} />} onClick={() => void startChat(project)}>
        New chat
      </MenuItem>
      {starts.length > 0 && (
        <>
          <MenuSeparator />
          <MenuRadioGroup
            value={current ?? firstChat}
            onChange={(chat: string) => void openChat(project, chat === firstChat ? null : chat)}
            options={[...starts.toReversed(), { id: firstChat, title: undefined }].map(({ id, title }) => ({
              value: id,
              label: <span className="max-w-60 truncate">{title ?? names.get(id) ?? 'Empty chat'}</span>,
            }))}
          />
        </>
      )}
    </DropdownMenu>
  );
}

/** A chat is known by what was asked in it first. */
function chatNames(runs: Iterable<AgentJob>): ReadonlyMap<string, string> {
  const byAge = [...runs].sort((one, other) => other.startedAt - one.startedAt);
  return new Map(byAge.map(({ ask, chatStart, instruction }) => [chatStart?.id ?? firstChat, ask || instruction]));
}
