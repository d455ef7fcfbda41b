import type { ChatState } from '@vantora/studio-contracts/chat/chatState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { fieldsOf, listOf, numberOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';

import { readJobLog } from './jobLog.ts';

const chatsFile = '.vantora/chats.json';
const none: ChatState = { starts: [], current: null };

function readState(value: unknown): ChatState {
  const { current, starts } = fieldsOf(value) ?? {};
  const known = listOf(starts)
    .filter(({ at, id }) => textOf(id) && numberOf(at) !== undefined)
    .map((start) => start as unknown as ChatState['starts'][number]);
  return { starts: known, current: known.some(({ id }) => id === current) ? textOf(current) : null };
}

function withChat({ starts }: ChatState, start: ChatState['starts'][number]): ChatState {
  const isKnown = starts.some(({ id }) => id === start.id);
  return { starts: isKnown ? starts : [...starts, start], current: start.id };
}

/** As the requests that were sent in them tell: the latest chat is the one that is open. */
async function chatsIn(project: Folder): Promise<ChatState> {
  const { jobs } = await readJobLog(project);
  const told = listOf(jobs.map(({ chatStart }) => chatStart));
  const starts = [...new Map(told.map((start) => [start.id, start] as const)).values()];
  return readState({ starts, current: starts.at(-1)?.id });
}

/** The chats of each project: where they began and which one is open. They travel with the project's folder. */
export function createChatStore() {
  const fileOf = (project: Folder) => join(project, chatsFile);
  const read = async (project: Folder) => readState(await readKept(fileOf(project), none, () => chatsIn(project)));

  function change(project: Folder, to: (state: ChatState) => ChatState): Promise<ChatState> {
    return withFileLock(fileOf(project), async () => {
      const state = to(await read(project));
      await writeKept(fileOf(project), state);
      return state;
    });
  }

  return {
    state: read,
    /** The chat that new requests belong to; nothing in the project's first one. */
    async current(project: Folder) {
      const { current, starts } = await read(project);
      return starts.find(({ id }) => id === current);
    },
    /** `forkOf`: the chat whose turns up to now count as said; null is the first one. */
    begin: (project: Folder, { forkOf, id = randomUUID() }: { forkOf?: string | null; id?: string } = {}) =>
      change(project, (state) => withChat(state, { id, at: Date.now(), ...(forkOf !== undefined && { forkOf }) })),
    /** A chat that goes on from a copy of the open one. */
    fork: (project: Folder, { id = randomUUID(), isEmpty }: { id?: string; isEmpty: (chat: string) => boolean }) =>
      change(project, (state) => {
        const open = state.starts.find((start) => start.id === state.current);
        // A fork in which nothing was said yet holds what its own chat held as it left that.
        if (open?.forkOf !== undefined && isEmpty(open.id))
          return withChat(state, { id, at: open.at, forkOf: open.forkOf });
        return withChat(state, { id, at: Date.now(), forkOf: state.current });
      }),
    select: (project: Folder, chat: string | null) =>
      change(project, ({ starts }) => readState({ starts, current: chat })),
  };
}

export type ChatStore = ReturnType<typeof createChatStore>;
