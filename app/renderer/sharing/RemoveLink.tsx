import { Button } from '@vantora/kit/controls/Button.tsx';
import { NOT_REMOVED } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useState } from 'react';
import { failureSentence } from '../frame/reports.ts';
import { Note } from './Note.tsx';
import { useSharing } from './SharingContext.ts';

interface RemoveLinkProps {
  reviewProject: string;
  onClose: () => void;
}

export function RemoveLink({ reviewProject, onClose }: RemoveLinkProps) {
  const { project, share } = useSharing();
  const [isRemoving, setRemoving] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);

  async function remove() {
    setRemoving(true);
    setFailure(null);
    try {
      await share.lock.mutate(() => desktop.review.removeProject(reviewProject, project.path));
      share.set({ status: null, copied: null, copyWarning: null });
      onClose();
      void share.press();
    } catch (problem) {
      const sentence = failureSentence(problem);
      if (sentence !== NOT_REMOVED) setFailure(sentence);
    } finally {
      setRemoving(false);
    }
  }

  return (
    <section role="group" aria-label="Remove share link" className="mb-3 grid gap-2 rounded-control bg-sunk p-2.5">
      <p>
        <b className="font-strong">Remove the share link?</b> It stops working, and the comments on the page go. Your
        project stays as it is.
      </p>
      {failure && <Note tone="failed">{failure}</Note>}
      <span className="flex gap-2">
        <Button size="tool" kind="line" autoFocus disabled={isRemoving} onClick={onClose}>
          Cancel
        </Button>
        <Button size="tool" kind="danger" busy={isRemoving} onClick={() => void remove()}>
          Remove
        </Button>
      </span>
    </section>
  );
}
