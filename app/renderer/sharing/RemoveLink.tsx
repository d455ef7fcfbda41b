/*
 * Holds the two questions that take a share link away, for good or until it is turned on again.
 * Each sends its change through share.lock and then updates the share store, while PanelQuestion
 * handles the busy state, failures and closing.
 */
import { PanelQuestion } from './PanelQuestion.tsx';
import { afterRemoval } from './shareOperations.ts';
import { useSharing } from './SharingContext.ts';

interface QuestionProps {
  reviewProject: string;
  onClose: () => void;
}

export function RemoveLink({ onClose, reviewProject }: QuestionProps) {
  const { project, share } = useSharing();
  async function remove() {
    // Taken before the wait, so that an abort during the removal is noticed and the store is left
    // alone.
    const account = share.signal();
    await share.lock.mutate(() => desktop.review.removeProject(reviewProject, project.path));
    if (!account.aborted) afterRemoval(share);
  }
  return (
    <PanelQuestion label="Remove share link" no="Cancel" yes="Remove" onYes={remove} onClose={onClose}>
      <b className="font-strong">Remove the share link?</b> It stops working, and the comments on the page go. Your
      project stays as it is.
    </PanelQuestion>
  );
}

export function TurnOffLink({ onClose }: Pick<QuestionProps, 'onClose'>) {
  const { project, share } = useSharing();
  async function turnOff() {
    const account = share.signal();
    const status = await share.lock.mutate(() => desktop.review.linkOff(project.path));
    // The copied mark and copy warning belong to the link that was just turned off, so they go
    // together with the old status.
    if (!account.aborted) share.set({ status, copied: null, copyWarning: null });
  }
  return (
    <PanelQuestion label="Turn off link" no="Keep it on" yes="Turn off link" onYes={turnOff} onClose={onClose}>
      Turn off the link? Everyone loses access at once. Comments are kept.
    </PanelQuestion>
  );
}
