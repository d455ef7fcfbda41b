/*
 * Shows a button that asks the desktop bridge to close the preview holding up a job. Anything but
 * success is told in the chat and frees the button for another try.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { useState } from 'react';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';

/** For a request that waits for a preview which somebody has left running in its project. */
export function ClosePreview({ jobId }: { jobId: string }) {
  const [isClosing, setClosing] = useState(false);
  const tell = (sentence: string) => noticeChannel('chat').showNotice(sentence, 'error');

  async function close() {
    // Disables the button during the call, so a second click cannot ask twice.
    setClosing(true);
    try {
      const answer = await desktop.agent.closeHoldingPreview(jobId);
      // The run begins, and this button goes.
      if (answer === 'closed') return;
      // Other answers pass without a notice.
      if (answer === 'failed') tell('The preview did not close. Stop it with Ctrl+C where it runs, and this runs.');
    } catch (failure) {
      tell(failureSentence(failure, 'Could not close the preview'));
    }
    // Not reached after 'closed', so the button stays disabled until it is removed.
    setClosing(false);
  }
  return (
    <TextButton
      data-held
      disabled={isClosing}
      aria-busy={isClosing}
      onClick={() => void close()}
      className="inline-flex flex-none items-center gap-1.5 whitespace-nowrap"
    >
      {isClosing && <Spinner />}
      Close preview and run
    </TextButton>
  );
}
