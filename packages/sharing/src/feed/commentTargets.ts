import type { ReviewAnchor, ReviewComment, ReviewFeed } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import type { StageMark } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { isFramePath } from './frames.ts';

interface Pointed {
  target?: RequestTarget;
  mark?: StageMark;
  reviewFrame?: ProjectPath;
}

type RequestParts = Pick<RequestDetails, 'gestures' | 'mark'> & { target?: RequestTarget | null };

/** An anchor in the pixels of the film as it is now; times stay. */
function scaledAnchor({ anchor, origin }: ReviewComment, film: Size): ReviewAnchor | null {
  if (!anchor || !origin?.width || !origin.height) return null;
  if (anchor.kind !== 'region') return anchor;
  const [across, down] = [film.width / origin.width, film.height / origin.height];
  return { ...anchor, points: anchor.points.map(([x, y]) => [Math.round(x * across), Math.round(y * down)]) };
}

/** Where a reviewer's comment leads an agent. One on an older video has only its picture: the film lies otherwise now. */
function commentTarget(comment: ReviewComment, latestVersionId: string | null, film: Size): Pointed {
  const frame = comment.framePath && isFramePath(comment.framePath) ? { reviewFrame: comment.framePath } : {};
  if (comment.boardTarget || comment.origin?.versionId !== latestVersionId) return frame;
  const anchor = scaledAnchor(comment, film);
  if (anchor?.kind === 'range') return { ...frame, target: { kind: 'range', start: anchor.start, end: anchor.end } };
  if (anchor?.kind !== 'region') return frame;
  const { elements = [], points } = anchor;
  return {
    ...frame,
    ...(elements.length > 0 && { target: { kind: 'region', elements } }),
    ...(points.length > 0 && { mark: { kind: points.length === 1 ? 'pin' : 'pen', points } }),
  };
}

/**
 * Adds to a request where the reviewers' comments point that it answers. What the person has pointed at themselves goes
 * before. Several comments need a gesture each, or nobody could tell which is which.
 */
export function mergeCommentTargets(
  { comments, latestVersionId }: Pick<ReviewFeed, 'comments' | 'latestVersionId'>,
  film: Size,
  ids: readonly string[],
  request: RequestParts,
): RequestParts & Pick<Pointed, 'reviewFrame'> {
  const pointed = ids.map((id) => {
    const comment = comments.find((one) => one.id === id);
    return comment ? commentTarget(comment, latestVersionId, film) : {};
  });
  /** The film lies otherwise now: a time of the old one would lead astray. */
  const isOld = (id: string) => comments.some((one) => one.id === id && one.origin?.versionId !== latestVersionId);
  const { gestures = [] } = request;
  const [first] = pointed;
  if (ids.length === 1 && gestures.length === 0 && first) {
    const { mark, reviewFrame, target } = first;
    return {
      ...(target && !request.target && { target }),
      ...(mark && !request.mark && { mark }),
      ...(reviewFrame && { reviewFrame }),
    };
  }
  if (ids.length < 2 || gestures.length !== ids.length) return {};
  const merged = gestures.map((given, at) => {
    const { mark, target } = pointed[at]!;
    const gesture = isOld(ids[at]!) ? withoutMoment(given) : given;
    if (gesture.mark || (!mark && (!target || gesture.target))) return gesture;
    return { ...gesture, ...(mark && { mark }), target: gesture.target ?? target ?? null };
  });
  return merged.some((gesture, at) => gesture !== gestures[at]) ? { gestures: merged } : {};
}

function withoutMoment<Gesture extends { moment?: number }>(gesture: Gesture): Gesture {
  if (gesture.moment === undefined) return gesture;
  const { moment: _stale, ...rest } = gesture;
  return rest as Gesture;
}
