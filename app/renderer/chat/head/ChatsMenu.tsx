/*
 * Offers a new chat and, once there are chat starts, a radio list of the chats arranged as a tree.
 * `ChatList` takes starts and runs from their stores, has `chatTree` turn them into titled rows
 * with a depth, and opens the picked one through `openChat`.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { mentionText } from '../../composer/references/mentionText.ts';
import { openChat, startChat, useChats } from '../../runs/chats.ts';
import { chatTree } from '../../runs/chatTree.ts';
import { useRuns } from '../../runs/runList.ts';

/** The project's chats, each fork below the one it left. */
export function ChatsMenu({ project }: { project: Folder }) {
  const hasStarts = useChats(({ starts }) => starts.length > 0);
  // The button is off only when there are neither runs nor starts: a started chat with no run yet
  // must still be reachable.
  const isEmpty = useRuns(({ runs }) => runs.size === 0);
  return (
    <DropdownMenu
      align="end"
      aria-label="Chats"
      trigger={
        <IconButton size="tool" label="Chats" disabled={isEmpty && !hasStarts}>
          <Icon name="chat" />
        </IconButton>
      }
    >
      <MenuItem icon={<Icon name="plus" size={15} />} onClick={() => void startChat(project)}>
        New chat
      </MenuItem>
      {hasStarts && <ChatList project={project} />}
    </DropdownMenu>
  );
}

/**
 * The radio group works with strings, so the first chat's null id is shown as this word and turned
 * back into null for `openChat`. No other chat may have it as its id.
 */
const firstChat = 'first';
/**
 * Empty strings fall through as well as missing ones: a job sent with no words goes by `ask`, and
 * if that is empty too, by `instruction`.
 */
const wordsOf = ({ ask, instruction, sent }: AgentJob) => mentionText(sent?.words ?? '') || ask || instruction;

function ChatList({ project }: { project: Folder }) {
  const { current, starts } = useChats();
  const runs = useRuns((list) => list.runs);
  const isBusy = [...runs.values()].some(isActive);
  const { chats, first } = chatTree({ current, starts, runs: runs.values(), wordsOf });
  return (
    <>
      <MenuSeparator />
      <MenuRadioGroup
        value={current ?? firstChat}
        onChange={(chat: string) => void openChat(project, chat === firstChat ? null : chat)}
        options={[{ id: firstChat, title: first, depth: 0, isFork: false }, ...chats].map(
          ({ depth, id, isFork, title }) => {
            // A run active in any chat holds every chat but the open one. With the chats first, a
            // and b, where a is open and a run is at work, first and b are disabled and a is not.
            const isHeld = isBusy && id !== (current ?? firstChat);
            return {
              value: id,
              disabled: isHeld,
              label: (
                <span
                  data-chat-node={id}
                  title={isHeld ? 'An agent still works in this chat. Let it finish, or stop it first.' : title}
                  className="flex min-w-0 items-center gap-1.5"
                  style={{ paddingLeft: depth * 14 }}
                >
                  {isFork && <Icon name="branch" size={13} />}
                  <span className="max-w-60 truncate">{title}</span>
                </span>
              ),
            };
          },
        )}
      />
    </>
  );
}
