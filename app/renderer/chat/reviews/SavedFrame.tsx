/*
 * Fetches the frame that was saved with a review comment and shows it, large with a caption or as
 * a small row, with the reviewer's drawing on top. `useSavedFrame` asks the desktop side for the
 * picture; until it arrives both views show a placeholder. A press on either hands the frame's
 * path to the chat's viewer through `enlargeFrame`.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { ReviewComment } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState, type ReactNode } from 'react';
import { timeOf } from '../../composer/comments/commentRows.ts';
import { chatHost } from '../../frame/hosts/hosts.ts';

/** The address of the picture that a reviewer saw; nothing until it is here. */
export function useSavedFrame(project: Folder, { framePath }: ReviewComment): string | undefined {
  // The path is kept with the picture, so that one read for an earlier comment is not taken for
  // the present one. After a change from 'a.png' to 'b.png' the old picture is out of use at once,
  // before the new one is read.
  const [read, setRead] = useState<{ framePath: ProjectPath; picture: string }>();
  useEffect(() => {
    // Set by the cleanup when the path or project changes or the component goes. An answer that
    // arrives later is dropped, so a slow read cannot replace a newer one.
    let isOver = false;
    if (framePath) {
      // An empty answer is not stored and a failed read is swallowed; in both cases the
      // placeholder simply stays.
      desktop.reviewFeed.frame(project, framePath).then(
        (picture) => isOver || (picture && setRead({ framePath, picture })),
        () => undefined,
      );
    }
    return () => void (isOver = true);
  }, [framePath, project]);
  return read?.framePath === framePath ? read.picture : undefined;
}

export function enlargeFrame(project: Folder, { author, framePath }: ReviewComment): void {
  // The viewer gets a list of one, opened at index 0. A comment without a frame opens nothing.
  if (framePath) chatHost.viewer.open(project, [{ path: framePath, label: `What ${author} saw` }], 0);
}

interface SavedFrameProps {
  project: Folder;
  comment: ReviewComment;
  /** What else can be done with the picture, once it is there. */
  children?: ReactNode;
}

/** For a film that is another one since: the picture that a reviewer saw, with what they drew on it. */
export function SavedFrame({ children, comment, project }: SavedFrameProps) {
  const { author, origin } = comment;
  const picture = useSavedFrame(project, comment);
  return (
    <figure data-reviewer-saw-lead className="mt-1.5">
      {picture ? (
        <button
          type="button"
          aria-label="What they saw, press to enlarge"
          onClick={() => enlargeFrame(project, comment)}
          className="relative block w-full overflow-hidden rounded-control"
        >
          <Frame picture={picture} comment={comment} className="max-h-[220px] w-full" />
        </button>
      ) : (
        <NoFrame className="h-24 w-full rounded-control" />
      )}
      <figcaption data-reviewer-saw-line className="mt-1 text-tool text-ink-3">
        What {author} saw{origin?.title && ` on ${origin.title}`}. The preview has changed since, so their mark may not
        line up.
      </figcaption>
      {picture && children}
    </figure>
  );
}

/** The same while the film is still what they saw. */
export function SavedFrameRow({ comment, project }: SavedFrameProps) {
  // `ReviewNote` renders this row only for comments that have a `framePath`.
  const picture = useSavedFrame(project, comment);
  const row = 'flex items-center gap-2.5 rounded-control text-left text-tool';
  const words = (line: string) => (
    <span className="grid">
      <b className="font-strong">What they saw</b>
      <span className="text-ink-3">{line}</span>
    </span>
  );
  // One size for placeholder and picture, so the thumbnail keeps its measure when the frame
  // arrives.
  const thumb = 'h-9 w-16 rounded-clip';
  if (!picture) {
    return (
      <div className={row}>
        <NoFrame className={thumb} />
        {words('Saved frame')}
      </div>
    );
  }
  return (
    <button
      type="button"
      data-reviewer-saw
      onClick={() => enlargeFrame(project, comment)}
      className={`${row} -mx-1 p-1 transition-colors hover:bg-hover active:bg-press`}
    >
      <span className={`relative overflow-hidden ${thumb}`}>
        <Frame picture={picture} comment={comment} className="size-full" />
      </span>
      {words('Press to enlarge')}
    </button>
  );
}

function Frame({ className, comment, picture }: { picture: string; comment: ReviewComment; className: string }) {
  // Time 0 still gets its time in the alternative text, since only undefined counts as having
  // none.
  const at = comment.anchor ? timeOf(comment.anchor) : undefined;
  // The drawing is laid over the image with `absolute inset-0`, so whatever holds a `Frame` must
  // be positioned; both users here set `relative`.
  return (
    <>
      <img
        src={picture}
        alt={at === undefined ? 'Saved frame' : `Saved frame at ${filmTime(at)}`}
        className={`block object-contain ${className}`}
      />
      <ReviewDrawing comment={comment} />
    </>
  );
}

const NoFrame = ({ className }: { className: string }) => (
  <span aria-hidden className={`grid flex-none place-items-center bg-sunk text-ink-3 ${className}`}>
    <Icon name="image" />
  </span>
);

/** What they drew, over a picture of the version on which they drew it. */
export function ReviewDrawing({ comment: { anchor, origin } }: { comment: ReviewComment }) {
  // The points are in the pixels of the version that was drawn on, so without its width and height
  // there is no scale to place them by. Anchors of other kinds have no drawing.
  if (anchor?.kind !== 'region' || !origin?.width || !origin.height) return null;
  const [first] = anchor.points;
  // The view box is fitted and centred as `object-contain` does with the image, so the two line up
  // when their proportions agree. Joining the points [10,20] and [30,40] gives '10,20 30,40', the
  // form a polyline takes. A single point becomes a circle with a sixtieth of the width as radius,
  // 32 for a width of 1920, and no points draw nothing. The stroke keeps its thickness at any
  // size.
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
