import type { ChatState } from '@vantora/studio-contracts/chat/chatState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';

const firstOnly: ChatState = { starts: [], current: null };

/** The chats of the project on the screen. */
export const useChats = create<ChatState & { project: Folder | null }>(() => ({ project: null, ...firstOnly }));

export async function readChats(project: Folder): Promise<void> {
  useChats.setState({ project, ...firstOnly });
  await change(project, () => desktop.agent.chatState(project));
}

export const startChat = (project: Folder) => change(project, () => desktop.agent.newChat(project));

/** A new chat that goes on from a copy of the one that is open. */
export const forkChat = (project: Folder) => change(project, () => desktop.agent.forkChat(project));

/** Null: the project's first chat. */
export const openChat = (project: Folder, chat: string | null) =>
  change(project, () => desktop.agent.selectChat(project, chat));

/** The chat that an answer has suggested; its first request goes at once. */
export const openOfferedChat = (project: Folder, jobId: string) =>
  change(project, () => desktop.agent.openChatOffer(jobId));

export function moveChats(from: Folder, to: Folder): void {
  if (useChats.getState().project === from) useChats.setState({ project: to });
}

async function change(project: Folder, ask: () => Promise<ChatState>) {
  try {
    const state = await ask();
    if (useChats.getState().project === project) useChats.setState(state);
  } catch (failure) {
    noticeChannel('chat').showNotice(failureSentence(failure), 'error');
  }
}
