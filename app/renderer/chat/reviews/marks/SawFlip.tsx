/*
 * Covers the film with the frame that a reviewer commented on, their drawing over it, and a bar
 * with the way back. It is mounted while `saw` in the mark store names this mark, and the button
 * clears only that field, so the note's card stays open.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { ReviewDrawing, useSavedFrame } from '../SavedFrame.tsx';
import { backToLive } from './markStore.ts';
import type { ReviewerMark } from './reviewerMarks.ts';

/** The picture that a reviewer saw, in the film's place until the person goes back. */
export function SawFlip({ mark: { author, comment, id }, project }: { mark: ReviewerMark; project: Folder }) {
  const picture = useSavedFrame(project, comment);
  // Its size gives the box its shape, such as 1920 / 1080, so image and drawing share one area
  // whatever size the film has now.
  const { origin } = comment;
  // Until there is a picture, the film stays visible underneath.
  if (!picture || !origin) return null;
  return (
    <div data-reviewer-flip={id} className="pointer-events-auto absolute inset-0 grid place-items-center bg-stage">
      <div
        className="relative max-h-full max-w-full"
        style={{ aspectRatio: `${origin.width} / ${origin.height}`, width: '100%' }}
      >
        <img
          data-reviewer-flip-frame
          src={picture}
          alt={`What ${author} saw`}
          className="absolute inset-0 size-full object-contain"
        />
        <ReviewDrawing comment={comment} />
      </div>
      <div className="absolute inset-x-2 top-2 flex items-center gap-2 rounded-control bg-raised/90 py-1 pr-1 pl-3 text-tool">
        <span data-reviewer-flip-title className="min-w-0 flex-1 truncate">
          What {author} saw{origin.title && ` on ${origin.title}`}
        </span>
        <Button size="tool" data-reviewer-back onClick={backToLive}>
          Back to live
        </Button>
      </div>
    </div>
  );
}
