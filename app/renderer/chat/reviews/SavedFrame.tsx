import type { ReviewComment } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';

/** The picture that a reviewer saw, with what they drew on it. */
export function SavedFrame({ comment, project }: { comment: ReviewComment; project: Folder }) {
  const { anchor, author, framePath, origin } = comment;
  const [picture, setPicture] = useState<string>();
  useEffect(() => {
    let isOver = false;
    if (framePath) {
      desktop.reviewFeed.frame(project, framePath).then(
        (read) => isOver || setPicture(read ?? undefined),
        () => undefined,
      );
    }
    return () => void (isOver = true);
  }, [framePath, project]);
  if (!picture || !origin?.width || !origin.height) return null;
  const points = anchor?.kind === 'region' ? anchor.points : [];
  const [first] = points;
  return (
    <figure className="mt-1.5">
      <div data-review-drawing className="relative overflow-hidden rounded-control">
        <img src={picture} alt={`What ${author} saw`} className="block w-full" />
        {first && (
          <svg
            aria-hidden
            viewBox={`0 0 ${origin.width} ${origin.height}`}
            className="absolute inset-0 size-full fill-none stroke-accent [stroke-linecap:round] [stroke-linejoin:round]"
          >
            {points.length > 1 ? (
              <polyline points={points.join(' ')} vectorEffect="non-scaling-stroke" strokeWidth={3} />
            ) : (
              <circle
                cx={first[0]}
                cy={first[1]}
                r={origin.width / 60}
                vectorEffect="non-scaling-stroke"
                strokeWidth={3}
              />
            )}
          </svg>
        )}
      </div>
      <figcaption className="mt-1 text-tool text-ink-3">
        What {author} saw{origin.title && ` on ${origin.title}`}. The film has changed since.
      </figcaption>
    </figure>
  );
}
