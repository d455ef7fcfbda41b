/*
 * Turns a suggestion kept on a job into a chat and queues the suggested brief as that chat's first
 * request. The job, the project's current chat and the table's capacity are checked before
 * anything changes. Then the new chat's id is put on the job, the chat is begun, and the request
 * is enqueued. The offer on the job carries the progress: `opened` holds the id, and `ran` makes
 * later presses fail.
 */
import type { ChatState } from '@vantora/studio-contracts/chat/chatState.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { randomUUID } from 'node:crypto';

import type { createChatStore } from '../chats.ts';
import type { JobTable } from '../jobTable.ts';

interface OfferParts {
  table: Pick<JobTable, 'assertCapacity' | 'enqueue' | 'find' | 'hasActive' | 'keep' | 'publish'>;
  chatStore: Pick<ReturnType<typeof createChatStore>, 'begin' | 'state'>;
}

/** Begins the chat that an agent has suggested: a fork of its own, with the agent's brief as the first request. */
export async function openChatOffer({ table, chatStore }: OfferParts, jobId: string): Promise<ChatState> {
  const job = table.find(jobId);
  const offer = job?.chatOffer;
  if (!job || !offer) throw new Refusal('That suggestion is not here any more.');
  const { chatStart, effort, engine, model, projectPath, own } = job;
  const { current } = await chatStore.state(projectPath);
  // Reads `job.chatOffer` afresh instead of `offer`, which was taken before the awaits and would
  // not show that another press has got through.
  const assertUnopened = () => {
    if (job.chatOffer?.ran) throw new Refusal('That chat is already open.');
  };
  assertUnopened();
  if (job.shipped) throw new Refusal('This request came with this project, so it is not sent again as yours.');
  if (isLive(job) || table.hasActive(projectPath)) throw new Refusal('The chat can open once this answer is finished.');
  const forkOf = chatStart?.id ?? null;
  // The second comparison lets a press continue when an earlier one began the chat but did not get
  // as far as queuing the request.
  if (current !== forkOf && current !== job.chatOffer?.opened?.chatId)
    throw new Refusal('Go back to the chat that suggested it to open it.');
  table.assertCapacity(projectPath);

  // The id is stored before the await, so a second press in the meantime reuses it and does not
  // fork another chat.
  const opened = job.chatOffer?.opened ?? { chatId: randomUUID() };
  job.chatOffer = { ...offer, opened };
  const state = await chatStore.begin(projectPath, { forkOf, id: opened.chatId });
  // Another press may have finished during `begin`. Nothing is awaited from here until `ran` is
  // set, so one press at most enqueues.
  assertUnopened();
  const start = state.starts.find(({ id }) => id === opened.chatId);
  table.enqueue({
    projectPath,
    instruction: offer.brief,
    ask: offer.brief,
    engine,
    model,
    effort,
    inner: { program: own.request.program },
    chatStart: start,
  });
  job.chatOffer = { ...offer, opened, ran: true };
  table.keep(job);
  table.publish(job);
  return state;
}
