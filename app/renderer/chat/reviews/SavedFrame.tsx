import type { ReviewComment } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { chatHost } from '../../frame/hosts/hosts.ts';

/** The address of the picture that a reviewer saw; nothing until it is here. */
export function useSavedFrame(project: Folder, { framePath }: ReviewComment): string | undefined {
  const [read, setRead] = useState<{ framePath: ProjectPath; picture: string }>();
  useEffect(() => {
    let isOver = false;
    if (framePath) {
      desktop.reviewFeed.frame(project, framePath).then(
        (picture) => isOver || (picture && setRead({ framePath, picture })),
        () => undefined,
      );
    }
    return () => void (isOver = true);
  }, [framePath, project]);
  return read?.framePath === framePath ? read.picture : undefined;
}

interface SavedFrameProps {
  project: Folder;
  comment: ReviewComment;
  /** Says below why it stands here. */
  withWords?: boolean;
}

/** The picture that a reviewer saw, with what they drew on it. Pressed, it is shown large. */
export function SavedFrame({ comment, project, withWords = false }: SavedFrameProps) {
  const { author, framePath, origin } = comment;
  const picture = useSavedFrame(project, comment);
  if (!picture || !framePath) return null;
  return (
    <figure className="mt-1.5">
      <button
        type="button"
        data-reviewer-saw
        aria-label="What they saw, press to enlarge"
        onClick={() => chatHost.viewer.open(project, [{ path: framePath, label: `What ${author} saw` }], 0)}
        className="relative block w-full overflow-hidden rounded-control"
      >
        <img src={picture} alt={`What ${author} saw`} className="block max-h-[220px] w-full object-contain" />
        <ReviewDrawing comment={comment} />
      </button>
      {withWords && (
        <figcaption data-reviewer-saw-line className="mt-1 text-tool text-ink-3">
          What {author} saw{origin?.title && ` on ${origin.title}`}. The preview has changed since, so their mark may
          not line up.
        </figcaption>
      )}
    </figure>
  );
}

/** What they drew, over a picture of the version on which they drew it. */
export function ReviewDrawing({ comment: { anchor, origin } }: { comment: ReviewComment }) {
  if (anchor?.kind !== 'region' || !origin?.width || !origin.height) return null;
  const [first] = anchor.points;
  return (
    <svg
      aria-hidden
      data-review-drawing
      viewBox={`0 0 ${origin.width} ${origin.height}`}
      className="pointer-events-none absolute inset-0 size-full fill-none stroke-accent stroke-3 [stroke-linecap:round] [stroke-linejoin:round]"
    >
      {anchor.points.length > 1 ? (
        <polyline points={anchor.points.join(' ')} vectorEffect="non-scaling-stroke" />
      ) : (
        first && <circle cx={first[0]} cy={first[1]} r={origin.width / 60} vectorEffect="non-scaling-stroke" />
      )}
    </svg>
  );
}
