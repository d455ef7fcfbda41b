/*
 * Turns what a person picked, clicked or drew into sentences with rounded numbers, in two pieces:
 * one about the target, one about the marks. A single mark that stands for itself is told in the
 * second piece together with its target; otherwise the target is described in the first piece and
 * the gestures are listed in the second. Both ways come down to markWords for the geometry, which
 * needs the frame that the points were measured in. Parts with nothing to say are empty and drop
 * out when the rest is joined.
 */
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import type { Points, StageMark, Still } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';

import { showSeconds } from './numbers.ts';
import { quote } from './quote.ts';
import { rangeEditPrompt } from './rangeEdit.ts';
import { wordPinSentence } from './wordPin.ts';

type Gesture = NonNullable<RequestDetails['gestures']>[number];

export interface Frame extends Size {
  scene?: string;
  /**
   * Set when the points were measured on a still; the words then speak of the still's pixels and
   * not of the composition's.
   */
  still?: Still;
}

export interface Pointing extends Pick<RequestDetails, 'gestures' | 'mark' | 'moment' | 'playhead' | 'still'> {
  target: RequestTarget | null;
}

/**
 * Taken only when the caller passes no frame, as for a project whose page gives no size.
 */
const usualFrame: Frame = { width: 1920, height: 1080 };
const phrases: Record<string, string> = {
  arrow: 'an arrow drawn',
  circle: 'a circle drawn around',
  pin: 'a pin at',
  area: 'a box drawn around',
};

const point = ([x, y]: Points[number]) => `(${Math.round(x)}, ${Math.round(y)})`;
/** Everything but a click. */
const isDrawing = (mark: StageMark | undefined) => mark !== undefined && mark.kind !== 'pin';
const sentences = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' ');

/** Where the person points, in numbers that the agent can act on: a sentence about the target, and what was drawn. */
export function targetParts(pointing: Pointing, frame = usualFrame): { target: string; marks: string } {
  const { gestures = [], mark, moment, playhead, still, target } = pointing;
  // Goes with the target on both ways out of this function, so the playhead and the scene are told
  // whatever was drawn.
  const rest = sentences(
    still && moment !== undefined && !gestures.length
      ? `The still ${quote(still.path)} shows that moment, with what they marked.`
      : '',
    playhead === undefined ? '' : `The playhead is at ${showSeconds(playhead)}.`,
    frame.scene && `The frame shows the scene ${quote(frame.scene)}.`,
  );
  const when = moment === undefined ? '' : `This is about the video at ${showSeconds(moment)}.`;
  // A click on an element is told with the element; any other mark stands for itself.
  if (!gestures.length && mark && (isDrawing(mark) || target?.kind !== 'element')) {
    const drawn = { label: '', target, mark, moment };
    // Strokes are told together as one drawing. A mark without them becomes a list of one gesture.
    const marks = mark.strokes?.length ? drawingWords(drawn, frame) : gestureList([drawn], frame);
    // With a target, the moment is left to the marks, which tell it too; repeating it here would
    // add nothing.
    return { target: sentences(target ? '' : when, rest), marks };
  }
  // From two gestures on, the request's own click and moment are left out, since each gesture in
  // the list tells its own.
  const few = gestures.length < 2;
  const about = target ? describeTarget(target) : '';
  const click = few ? clickWords(target, mark) : '';
  return {
    target: sentences(
      about,
      click,
      few && target && moment !== undefined ? `At ${showSeconds(moment)} in the video.` : '',
      !target && !gestures.length ? when : '',
      rest,
    ),
    marks: gestureList(gestures, frame),
  };
}

function describeTarget(target: RequestTarget): string {
  switch (target.kind) {
    case 'element':
      return `The person picked the element ${quote(target.selector)}, called ${quote(target.label)}.`;
    case 'elements': {
      const names = target.items.map(({ selector, label }) => `${quote(selector)} (${quote(label)})`);
      return `The person picked these elements: ${names.join(', ')}.`;
    }
    case 'slot':
      return `The person picked the free place on track ${target.track} from ${showSeconds(target.start)} on.`;
    case 'range':
      return sentences(
        `The person picked the video from ${showSeconds(target.start)} to ${showSeconds(target.end)}.`,
        target.clips && rangeEditPrompt(target, target.clips),
      );
    case 'words':
      return wordPinSentence(target);
    case 'cuts':
      // The cuts become JSON first and that text is then quoted, so the agent reads the list as
      // one string.
      return `The person picked these cuts: ${quote(JSON.stringify(target.cuts))}.`;
    case 'region':
      return `The person drew around these elements: ${target.elements.map(quote).join(', ')}.`;
  }
}

function clickWords(target: RequestTarget | null, mark: StageMark | undefined): string {
  const at = mark?.kind === 'pin' ? mark.points[0] : undefined;
  // A missing point and one with NaN or Infinity both end here, so no sentence is written around
  // broken coordinates.
  if (target?.kind !== 'element' || !at?.every(Number.isFinite)) return '';
  return sentences(`The person clicked it at ${point(at)} in composition pixels.`, pictureWords(target));
}

function pictureWords(target: RequestTarget | null): string {
  if (target?.kind !== 'element' || !target.imagePoint?.every(Number.isFinite)) return '';
  return `On the picture that is ${point(target.imagePoint)} in the file's own pixels, the space the image tools take.`;
}

function markWords(mark: StageMark | undefined, frame: Frame): string {
  // All strokes are flattened into one list, so the box further down spans the whole drawing and
  // not just its first line.
  const points = mark?.strokes?.length ? mark.strokes.flat() : (mark?.points ?? []);
  if (!mark || !points.length) return '';
  const phrase = phrases[mark.kind] ?? 'drawn over';
  const size = `${frame.width}x${frame.height}`;
  const space = frame.still ? `in pixels of the ${size} still` : `in composition pixels of the ${size} frame`;
  const place = frame.scene ? `${space} of ${quote(frame.scene)}` : space;
  const [first, last] = [points[0]!, points.at(-1)!];
  // An arrow returns before the clamping below: ends outside the frame are told as they are, and
  // the direction is that of the line as drawn.
  if (mark.kind === 'arrow') {
    return `${phrase} from ${point(first)} to ${point(last)} ${place}, pointing ${direction(first, last)}`;
  }
  // Points drawn past an edge are pulled back to it: in a frame 1920 wide, x of -50 becomes 0 and
  // 2000 becomes 1920.
  const xs = points.map(([x]) => Math.round(Math.min(Math.max(x, 0), frame.width)));
  const ys = points.map(([, y]) => Math.round(Math.min(Math.max(y, 0), frame.height)));
  if (points.length === 1) return `${phrase} ${point([xs[0]!, ys[0]!])} ${place}`;
  const box = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)] as const;
  const [left, right, top, bottom] = box;
  // Shares come from the clamped box, so they stay within 0 to 100: a right edge of 960 in a width
  // of 1920 is 50%.
  const share = (value: number, whole: number) => Math.round((value / whole) * 100);
  const shares = `x ${share(left, frame.width)}-${share(right, frame.width)}%, y ${share(top, frame.height)}-${share(bottom, frame.height)}% of the frame`;
  const centre = point([(left + right) / 2, (top + bottom) / 2]);
  return `${phrase} the area x ${left}-${right}, y ${top}-${bottom} ${place} (${shares}), centred at ${centre}`;
}

function direction([fromX, fromY]: Points[number], [toX, toY]: Points[number]): string {
  const names = ['right', 'down and right', 'down', 'down and left', 'left', 'up and left', 'up', 'up and right'];
  // Counts eighths of a turn from "right". As y grows downwards, a positive angle points down:
  // from (0, 0) to (0, 100) gives 2, "down". Upwards gives -2, and adding 8 makes that 6, "up".
  // Both -4 and 4 land on "left".
  const eighth = Math.round(Math.atan2(toY - fromY, toX - fromX) / (Math.PI / 4));
  return names[(eighth + 8) % 8]!;
}

function gestureList(gestures: readonly Gesture[], frame: Frame): string {
  if (!gestures.length) return '';
  const lines = gestures.map((gesture, index) => {
    const { label, moment, still, mark, target } = gesture;
    // A still of the film shows a moment of it: what was drawn there is in the film's own pixels.
    const isFilm = moment !== undefined;
    // Without a moment, a still brings its own size, and passing it on makes markWords name the
    // still's pixels.
    const own = still && !isFilm ? { width: still.width, height: still.height, still } : frame;
    const items = [
      label && quote(label),
      moment === undefined ? '' : `at ${showSeconds(moment)} in the video`,
      still && `on the still ${quote(still.path)}`,
      markWords(mark, own),
      target && (isFilm || !still) ? describeTarget(target) : '',
      gestures.length > 1 && pictureWords(target),
    ];
    // A gesture's own number wins over its place, because the instruction refers to it: a second
    // gesture numbered 5 is listed as 5, not 2.
    return `${gesture.number ?? index + 1}. ${items.filter(Boolean).join('; ')}`;
  });
  const heading =
    gestures.length === 1
      ? 'The person made 1 gesture:'
      : `The person made ${gestures.length} gestures, numbered; a line of the instruction starting with a number is about that gesture:`;
  // Clicks alone need no such note, as a pin leaves nothing that could be mistaken for part of the
  // picture.
  const note = gestures.some(({ mark }) => isDrawing(mark))
    ? ['A drawing shows where and how, it is not part of the video.']
    : [];
  return [heading, ...lines, ...note].join('\n');
}

function drawingWords({ mark, moment, target }: Gesture, frame: Frame): string {
  const { still } = frame;
  // A missing or empty list of strokes counts as one, so the sentence cannot speak of 0 strokes.
  const strokes = mark?.strokes?.length || 1;
  const items = [
    moment === undefined
      ? still && `on the storyboard frame ${quote(still.label ?? still.path)}, on its still`
      : `at ${showSeconds(moment)} in the video`,
    markWords(mark, frame),
    !still && target ? describeTarget(target) : '',
  ];
  const count = strokes === 1 ? '1 stroke' : `${strokes} strokes`;
  return `The person drew on the frame, ${count} as one drawing: ${items.filter(Boolean).join('; ')}`;
}
