/*
 * Translates comments between their three shapes: the draft made on the picture, the anchor sent
 * to the comments log, and the row that waits for the next request. A draft yields both a row and
 * an anchor, and a logged thread can be turned back into a row. Scene times become film times on
 * the way out of a draft, so what reads anchors and rows later needs no scene. The small readers
 * of anchors and marks serve the timeline's marks as well. Nothing here keeps state.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { CommentAnchor, CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import type { Points, StageMark } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { withoutMarks } from '../references/promptReference.ts';
import { joinAbilities } from '../references/wordsAndTools.ts';
import { abilityById } from '../tools/abilities.data.ts';
import { abilityToken } from '../tools/composerTools.ts';
import type { CommentDraft } from './commentDraft.ts';
import type { Ink, PenStroke, Tip } from './penStroke.ts';

/** The comments log takes no more points of one stroke. */
const MOST_POINTS = 1_500;

/** Where in the film a comment stands. What a scene's own clock says is told in the film's time. */
export function anchorOf({ element, end, point, scene, strokes, around, time, track }: CommentDraft): CommentAnchor {
  // A scene that starts at 12 turns time 3 and end 5 into 15 and 17. The order of the checks
  // decides what is kept: a range or a track leaves out drawing and element, and a drawing becomes
  // a region only where no element was found.
  const at = time + (scene?.start ?? 0);
  if (end !== undefined) return { kind: 'range', start: at, end: end + (scene?.start ?? 0) };
  if (track !== undefined) return { kind: 'track', time: at, track };
  const stroke = thin(strokes.flatMap(({ points }) => points));
  const elements = around && { elements: around.map(({ selector }) => selector) };
  if (!element && strokes.length > 0) return { kind: 'region', points: stroke, at, ...elements };
  if (!element && !point) return { kind: 'moment', time: at };
  const { box: _box, start: _start, text: _text, ...found } = element ?? { label: 'The picture' };
  return { kind: 'element', time: at, ...found, ...(point && { point }), ...(strokes.length > 0 && { stroke }) };
}

/** What the person pointed at, as a line of the next request. */
export function rowOf(draft: CommentDraft): EditRow {
  // The order differs from the anchor's: here an element, or the things around, win over a track.
  // A draft with none of these gets a null target, and its place is then told by `moment` and the
  // mark alone.
  const { element, end, id, scene, around, time, track, words } = draft;
  const at = time + (scene?.start ?? 0);
  const range = end === undefined ? undefined : { start: at, end: end + (scene?.start ?? 0) };
  const target: RequestTarget | null = range
    ? { kind: 'range', ...range }
    : element
      ? {
          kind: 'element',
          label: element.label,
          selector: element.selector,
          ...(element.start !== undefined && { start: element.start }),
        }
      : around
        ? { kind: 'elements', items: around }
        : track !== undefined
          ? { kind: 'slot', track, start: at }
          : null;
  // A range is labelled by its two times even when an element was found; otherwise the element's
  // label, the joined labels of the things around, or the time is used. `wordless` is set for
  // words of blanks only.
  const mark = markOf(draft);
  return {
    id,
    label: labelOf(range?.start ?? at, range?.end, element?.label ?? around?.map(({ label }) => label).join(', ')),
    instruction: words.trim(),
    target,
    moment: at,
    ...(mark && { mark }),
    ...(!words.trim() && { wordless: true }),
  };
}

/** A comment that no agent has had yet, in a page that does not know of it. */
export function rowOfThread({
  anchor,
  body,
  followUps,
  id,
  images,
  number,
  statusAt,
  tools = [],
}: CommentThread): EditRow {
  // A follow-up with the same time as the last change of status is taken as what reopened the
  // comment, and its words replace the body. Where none matches, the first words stand.
  const reopenedWith = followUps.findLast(({ at }) => at === statusAt)?.body;
  const time = timeOf(anchor) ?? 0;
  const end = endOf(anchor);
  const label = labelOf(time, end, 'label' in anchor ? anchor.label : undefined);
  const selector = 'selector' in anchor ? anchor.selector : undefined;
  const [path] = images ?? [];
  return {
    id,
    label,
    // The log lies in the project, where others write too.
    instruction: joinAbilities(
      withoutMarks(reopenedWith ?? body),
      tools.flatMap((tool) => abilityById(tool) ?? []).map((tool) => abilityToken(tool)),
    ),
    target:
      end !== undefined ? { kind: 'range', start: time, end } : selector ? { kind: 'element', selector, label } : null,
    moment: time,
    ...(path && { still: { path, width: 0, height: 0 } }),
    ...(number !== undefined && { number }),
    comment: { threadId: id, ...(number !== undefined && { number }) },
  };
}

/**
 * The time lies under a different key in each kind: `start` for a range, `at` for a region, `time`
 * for the others made here. With none of them the answer is undefined: such a thread gets no mark,
 * and its row falls back to 0.
 */
export function timeOf(anchor: CommentAnchor): Seconds | undefined {
  if ('time' in anchor) return anchor.time;
  return 'start' in anchor ? anchor.start : 'at' in anchor ? anchor.at : undefined;
}

export const endOf = (anchor: CommentAnchor): Seconds | undefined => ('end' in anchor ? anchor.end : undefined);

/** Where its number stands on the picture. */
export function pointOf(anchor: CommentAnchor): Points[number] | undefined {
  // A point that was set wins over the drawing; without one, the number stands where the first
  // stroke began.
  if (anchor.kind === 'element') return anchor.point ?? anchor.stroke?.[0];
  return anchor.kind === 'region' ? anchor.points[0] : undefined;
}

/** The log keeps a drawing as one line; the row that it came from knows better. */
export const strokesOf = (mark: StageMark | undefined): PenStroke[] | undefined =>
  mark?.strokes?.map((points, place) => ({
    points,
    ink: mark.colors?.[place] as Ink | undefined,
    tip: mark.sizes?.[place] as Tip | undefined,
  }));

/**
 * Several strokes come back as one, since the anchor joined their points, and without ink or tip.
 * The marks use this only when no row with strokes is at hand.
 */
export function lineOf(anchor: CommentAnchor): PenStroke[] {
  if (anchor.kind === 'region') return [{ points: anchor.points }];
  return anchor.kind === 'element' && anchor.stroke ? [{ points: anchor.stroke }] : [];
}

const labelOf = (start: Seconds, end: Seconds | undefined, name: string | undefined) =>
  end === undefined ? (name ?? filmTime(start)) : `${filmTime(start)} to ${filmTime(end)}`;

/**
 * Colours and sizes are matched to strokes by place, so each list is written whole or left out: a
 * red stroke and a plain one give red, green. All green leaves `colors` out.
 */
export function markOf({ point, strokes }: Pick<CommentDraft, 'point' | 'strokes'>): StageMark | undefined {
  if (strokes.length > 0) {
    const colors = strokes.map(({ ink = 'green' }) => ink);
    const sizes = strokes.map(({ tip = 'medium' }) => tip);
    return {
      kind: strokes.length === 1 && strokes[0]!.loop ? 'circle' : 'drawing',
      points: strokes.flatMap(({ points }) => points),
      strokes: strokes.map(({ points }) => points),
      ...(colors.some((ink) => ink !== 'green') && { colors }),
      ...(sizes.some((tip) => tip !== 'medium') && { sizes }),
    };
  }
  return point && { kind: 'pin', points: [point] };
}

/** Evenly fewer points where there are too many. */
function thin(points: Points): Points {
  // Up to 1,500 points pass unchanged, an empty list too. 4,000 points give a step of 3 and keep
  // 1,334, the first always among them; the last one may fall away.
  const step = Math.ceil(points.length / MOST_POINTS);
  return step > 1 ? points.filter((_, place) => place % step === 0) : points;
}
