/*
 * Sends a question about a named text to the chat of the open project. The draft belongs to the
 * parent, which gets each change through `onChange`; only whether a sending is under way is kept
 * here. A question that went out empties the draft and closes the composer.
 */
import { useState } from 'react';
import { SmallComposer } from '../../composer/SmallComposer.tsx';
import { SendCancelled } from '../../composer/connect/connectAgent.ts';
import { hasWords } from '../../composer/references/wordsAndTools.ts';
import { sendToProjectChat } from '../../composer/send/sendRequest.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useFilm } from '../../studio/FilmContext.ts';

interface AskAboutProps {
  name: string;
  draft: string;
  onChange: (draft: string) => void;
  /** The question is with the agent, whose chat has the answer. */
  onClose: () => void;
}

/** A question about a text, put beside it. */
export function AskAbout({ draft, name, onChange, onClose }: AskAboutProps) {
  const { path: project } = useFilm();
  const [sending, setSending] = useState(false);
  async function send() {
    setSending(true);
    try {
      // The draft is emptied and the composer closed only after this has succeeded. A failure
      // skips both, so the words stay there to be sent again.
      await sendToProjectChat(project, draft);
      onChange('');
      onClose();
    } catch (failure) {
      // A cancelled sending is no error, so it ends without a notice.
      if (!(failure instanceof SendCancelled)) noticeChannel('agent').showNotice(failureSentence(failure), 'error');
    } finally {
      setSending(false);
    }
  }
  return (
    <div data-viewer-ask className="mx-auto w-full max-w-[760px] flex-none px-16">
      <div className="rounded-sheet bg-ground p-2 inset-ring inset-ring-line-strong">
        <SmallComposer
          value={draft}
          onChange={onChange}
          label={`Ask about ${name}`}
          placeholder={`Ask about ${name}`}
          action="Send"
          canSend={hasWords(draft)}
          busy={sending}
          onSend={() => void send()}
        />
      </div>
    </div>
  );
}
