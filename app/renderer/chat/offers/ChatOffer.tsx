/*
 * Shows a chat that the agent suggested, first as a card with a button that opens it, and later as
 * a single line on what came of it. Opening passes through a sign-in hook, if one is bound, before
 * the job's id and project path go to the chat store. The line reads that same store to decide its
 * words and whether to offer a way there.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { nameOf } from '../../composer/connect/connectAgent.ts';
import { neighbour } from '../../composer/neighbours.ts';
import { DockCard } from '../dock/DockCard.tsx';
import { openChat, openOfferedChat, useChats } from '../../runs/chats.ts';
import { usePress } from '../usePress.ts';

/**
 * `offer` cannot be missing here, so a caller checks `chatOffer` first, as OfferCards does.
 */
interface OfferProps {
  job: AgentJob;
  offer: NonNullable<AgentJob['chatOffer']>;
}

/** A side road that the agent would take in a chat of its own. */
export function ChatOfferCard({ job: { engine, id, projectPath }, offer: { brief, title } }: OfferProps) {
  const { busy, press } = usePress();
  async function open() {
    // With no hook bound this awaits undefined and goes on. If the hook rejects, the chat is not
    // opened.
    await neighbour('whenSignedIn')?.();
    await openOfferedChat(projectPath, id);
  }
  return (
    <DockCard aria-label="Suggested chat" data-chat-offer="proposed">
      <div>
        <p className="text-tool text-ink-3">Suggested chat</p>
        <h3 className="truncate font-strong">{title}</h3>
        <p title={brief} className="line-clamp-4 text-ink-2 select-text">
          {brief}
        </p>
      </div>
      <footer className="flex items-center gap-2 text-tool text-ink-3">
        <span className="flex-1">A fork of this chat; uses {nameOf(engine)}.</span>
        <Button kind="solid" size="tool" data-chat-offer-open busy={busy} onClick={() => press(open)}>
          Open chat
        </Button>
      </footer>
    </DockCard>
  );
}

export function ChatOfferRecord({ job: { projectPath }, offer: { opened, title } }: OfferProps) {
  const chat = useChats(({ starts }) => starts.find(({ id }) => id === opened?.chatId)?.id);
  // `chat` may be undefined here, which is why the button below tests it as well before it
  // compares places.
  const isThere = useChats(({ current }) => current === chat);
  return (
    <p data-chat-offer={chat ? 'opened' : 'record'} className="text-tool text-ink-3">
      {chat ? `Opened in a new chat: ${title} ` : `Suggested chat: ${title}, not opened.`}
      {chat && !isThere && <TextButton onClick={() => void openChat(projectPath, chat)}>Go there</TextButton>}
    </p>
  );
}
