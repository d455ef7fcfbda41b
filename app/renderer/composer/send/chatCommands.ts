/*
 * Builds the list of chat commands for one project, each with its label and what it runs. `isBusy`
 * is fixed when the list is built, so the list has to be built anew when a run begins or ends.
 */
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { forkChat, startChat } from '../../runs/chats.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import type { SlashCommand } from '../menus/slashRows.ts';
import { sendOrTell } from './sendRequest.ts';

export const busySentence = 'Stop the run first';

/** What can be done with the chat itself: typed after "/", or chosen in the head's menu. */
export function chatCommands(project: Folder, engine: EngineRow | undefined, isBusy: boolean): SlashCommand[] {
  const command = (name: string, label: string, description: string, run: () => Promise<unknown>): SlashCommand => ({
    name,
    label,
    description,
    disabled: isBusy,
    // `disabled` is only a flag for whoever shows the command; this check keeps a busy chat
    // untouched even if the command is run anyway.
    run: () => (isBusy ? noticeChannel('agent').showNotice(busySentence) : void run()),
  });
  const compact = () => sendOrTell({ project, words: '/compact' });
  // Compacting is offered only by an engine that says it can; with no engine known, just the other
  // two remain.
  return [
    command('clear', 'New chat', 'Begin a new chat. The film stays as it is', () => startChat(project)),
    ...(engine?.compacts
      ? [command('compact', 'Compact', 'Summarize this chat so the agent carries less', compact)]
      : []),
    command('fork', 'Fork', 'A new chat that carries on from a copy of this one', () => forkChat(project)),
  ];
}
