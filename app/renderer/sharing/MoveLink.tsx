/*
 * Asks whether to move the share page and offers a button for each other workspace the person can
 * create in. Pressing one shares the project there through share.run, copies the new link if there
 * is one, and closes the question.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { ReviewSpace, ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useReading } from '../sync/useReading.ts';
import { mayHaveAccess } from './accessWords.ts';
import { Note } from './Note.tsx';
import { useBusy, useSharing } from './SharingContext.ts';

/**
 * Kept outside the component so that useReading gets the same function on each render.
 */
const readSpaces = () => desktop.review.spaces();

/** Takes the share page to another of the person's workspaces. */
export function MoveLink({ onClose, status: { access, space } }: { status: ReviewStatus; onClose: () => void }) {
  const { share } = useSharing();
  const isBusy = useBusy();
  const { reading } = useReading(readSpaces);
  // Empty while the spaces load and after a failed read, which leaves Cancel as the one button.
  const others =
    reading.at === 'ready' ? reading.answer.filter(({ canCreate, id }) => canCreate && id !== space?.id) : [];

  async function moveTo({ entitlements, id }: ReviewSpace) {
    // Who may open it stays as it is, where that workspace allows it.
    const wanted = mayHaveAccess(access, entitlements) ? access : undefined;
    // With access team and a workspace whose allowed modes lack team, wanted is undefined and no
    // mode is asked for.
    const moved = await share.run(() => desktop.review.share(share.project, id, wanted));
    // Without a result the question stays open, so another try is possible.
    if (!moved) return;
    if (moved.url) await share.copy(moved.url);
    onClose();
  }
  return (
    <section
      role="group"
      aria-label="Move to another workspace"
      className="mb-3 grid gap-2 rounded-control bg-sunk p-2.5"
    >
      <p>
        <b className="font-strong">Move the share page to another workspace?</b> It gets a new link there. The old one
        works until people can watch the film at the new one, and keeps its notes.
      </p>
      {reading.at === 'failed' && <Note tone="failed">{reading.sentence}</Note>}
      <span className="flex flex-wrap gap-2">
        <Button size="tool" kind="line" autoFocus disabled={isBusy} onClick={onClose}>
          Cancel
        </Button>
        {others.map((other) => (
          <Button key={other.id} size="tool" kind="solid" disabled={isBusy} onClick={() => void moveTo(other)}>
            <span className="truncate">Move to {other.name}</span>
          </Button>
        ))}
      </span>
    </section>
  );
}
