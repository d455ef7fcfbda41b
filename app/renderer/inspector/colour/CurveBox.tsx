/*
 * Draws one editable curve as a line with a button per point, and turns presses, drags and keys
 * into new point lists. It keeps no list of its own: points come in through props, a change in
 * progress goes out through `onShow`, a finished one through `onCommit`, and a drag that is not
 * kept ends in `onLeave`. Drags and arrow steps both go through `placed`, which holds the order
 * and the bounds. Inputs run across the box and outputs up it, so the pointer code and the drawing
 * code must agree on the same scale.
 */
import { CURVE_POINT_LIMIT } from '@vantora/core/grading/gradingKeys.data.ts';
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { useStepping } from '@vantora/kit/controls/useStepping.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useRef, type KeyboardEvent, type PointerEvent, type ReactNode } from 'react';
import { trackPanelControl } from '../trackPanelControl.ts';
import { addCurvePoint, FEWEST_HUES, type CurveDomain, type CurvePoint } from './curvePoints.ts';

interface CurveBoxProps {
  label: string;
  domain: CurveDomain;
  points: readonly CurvePoint[];
  /** Outputs at even steps from the left to the right. */
  line: readonly number[];
  ink: string;
  disabled: boolean;
  /** Under the line, in a square from 0 to 1. */
  children?: ReactNode;
  onShow: (points: CurvePoint[]) => void;
  onCommit: (points: CurvePoint[]) => void;
  onLeave: () => void;
}

/** A line whose points are added with a press, dragged, moved with the arrows and removed with a double-click or Delete. */
export function CurveBox(props: CurveBoxProps) {
  const { label, domain, points, line, ink, disabled, children, onShow, onCommit, onLeave } = props;
  const box = useRef<HTMLDivElement>(null);
  const stepping = useStepping();
  const { kind, min, max } = domain;
  const width = kind === 'hue' ? 360 : 1;
  /** The ends of a tone curve keep their tones; a hue curve has none. */
  const isEnd = (at: number) => kind === 'rgb' && (at === 0 || at === points.length - 1);
  const heightOf = (output: number) => 1 - (output - min) / (max - min);
  // One decimal on a span above 10, such as 360 degrees, and three on a narrow one: a tone of
  // 0.12345 becomes 0.123.
  const digits = (value: number, span: number) => Number(value.toFixed(span > 10 ? 1 : 3));

  /** No point passes another. */
  function placed(all: readonly CurvePoint[], at: number, [input, output]: CurvePoint): CurvePoint[] {
    const gap = width / 100;
    // Neighbours stay a hundredth of the width apart: between tones at 0 and 1 the middle one can
    // go from 0.01 to 0.99. Without a left neighbour the limit works out to 0, without a right one
    // to the width less the gap, 356.4 for hues.
    const [from, to] = [(all[at - 1]?.[0] ?? -gap) + gap, (all[at + 1]?.[0] ?? width) - gap];
    const across = kind === 'rgb' && (at === 0 || at === all.length - 1) ? all[at]![0] : input;
    // An unchanged input skips the clamp and the rounding, so a straight move up or down does not
    // push a point away from a close neighbour.
    const x = across === all[at]![0] ? across : digits(Math.max(from, Math.min(to, across)), width);
    return all.with(at, [x, digits(Math.min(max, Math.max(min, output)), max - min)]);
  }

  function press(event: PointerEvent<HTMLElement>, taken?: number) {
    if (event.button !== 0 || disabled) return;
    // A press on a point would otherwise bubble to the box, whose own handler would add another
    // point there.
    event.stopPropagation();
    const area = box.current!.getBoundingClientRect();
    // The share across stops at 0.999, so a hue ends at 359.6 and does not reach 360. The output
    // is not limited here; for a dragged point `placed` does that.
    const placeOf = ({ clientX, clientY }: Pick<PointerEvent, 'clientX' | 'clientY'>): CurvePoint => [
      digits(Math.min(0.999, Math.max(0, (clientX - area.left) / area.width)) * width, width),
      digits(max - ((clientY - area.top) / area.height) * (max - min), max - min),
    ];
    const added = taken === undefined ? addCurvePoint(points, ...placeOf(event), domain) : { points, selected: taken };
    if (!added) return;
    let latest = [...added.points];
    if (taken === undefined) onShow(latest);
    followPointer(event, {
      onMove(_, moved) {
        // Starts again from the list as it was after the press, so moves do not add up and only
        // the last pointer position counts.
        latest = placed(added.points, added.selected, placeOf(moved));
        onShow(latest);
      },
      onEnd(kept) {
        trackPanelControl('slider', label);
        // The lists are compared by value, so a press on a point without a move commits nothing.
        // That keeps the two presses of a double-click from leaving commits of their own before
        // the removal.
        if (!kept) onLeave();
        else if (JSON.stringify(latest) !== JSON.stringify(points)) onCommit(latest);
      },
    });
  }

  function remove(at: number) {
    if (disabled || isEnd(at)) return;
    const left = points.filter((_, place) => place !== at);
    // A hue curve with too few points left is emptied as a whole, which stands for no change at
    // all.
    onCommit(kind === 'hue' && left.length < FEWEST_HUES ? [] : left);
  }
  function step(event: KeyboardEvent, at: number) {
    // A share of the whole range: along the hues a plain step is 3.6 degrees, with Shift 36.
    const by = event.shiftKey ? 0.1 : 0.01;
    const moves: Record<string, [number, number]> = {
      ArrowLeft: [-by, 0],
      ArrowRight: [by, 0],
      ArrowDown: [0, -by],
      ArrowUp: [0, by],
    };
    const [x, y] = moves[event.key] ?? [0, 0];
    const isRemoval = event.key === 'Delete' || event.key === 'Backspace';
    // Keys that do nothing here return before `preventDefault`, so Tab still moves the focus.
    if (disabled || (x === 0 && y === 0 && !isRemoval)) return;
    event.preventDefault();
    event.stopPropagation();
    if (isRemoval) return remove(at);
    const [input, output] = points[at]!;
    const next = placed(points, at, [input + x * width, output + y * (max - min)]);
    onShow(next);
    // The step is shown at once, while its commit is handed to `stepping`, which key up and blur
    // settle.
    stepping.step(() => onCommit(next));
  }
  /** On the line, where the points stand furthest apart. */
  function addBetween() {
    const inputs = kind === 'hue' && points.length < FEWEST_HUES ? [0, width] : points.map(([input]) => input);
    // Hues go round, so the first one is repeated a turn later to count the gap across the right
    // edge. Points at 200, 250 and 300 leave 260 degrees from 300 to 560; its middle, 430, wraps
    // to 70.
    if (kind === 'hue' && points.length >= FEWEST_HUES) inputs.push(inputs[0]! + width);
    const gaps = inputs.slice(1).map((input, at) => ({ from: inputs[at]!, length: input - inputs[at]! }));
    // Of equal gaps the leftmost wins. There must be at least one gap, as `reduce` has no start
    // value and throws on an empty list.
    const widest = gaps.reduce((one, other) => (other.length > one.length ? other : one));
    const input = digits((widest.from + widest.length / 2) % width, width);
    // Takes the output from the drawn line, so the new point lands on it. With 64 entries, hue 180
    // reads entry 32, from 31.5 rounded.
    const added = addCurvePoint(points, input, line[Math.round((input / width) * (line.length - 1))]!, domain);
    if (added) onCommit(added.points);
  }

  // Points are keyed by their place, which a drag does not change, so a moved point keeps its
  // button and its focus. The plus button stops its own pointer press, or the box would add a
  // point under it as well.
  return (
    <div
      ref={box}
      role="group"
      aria-label={label}
      title="Press to add a point, drag it, double-click to remove it"
      className="group/curve relative h-26 touch-none rounded-[6px] bg-sunk"
      onPointerDown={(event) => press(event)}
    >
      <svg viewBox="0 0 1 1" preserveAspectRatio="none" aria-hidden className="size-full overflow-visible fill-none">
        {children}
        <path d="M.25 0V1M.5 0V1M.75 0V1M0 .5H1" className="stroke-line" vectorEffect="non-scaling-stroke" />
        <polyline
          points={line.map((output, at) => `${at / (line.length - 1)},${heightOf(output)}`).join(' ')}
          stroke={ink}
          strokeWidth={1.5}
          vectorEffect="non-scaling-stroke"
        />
      </svg>
      {points.map(([input, output], at) => (
        <button
          key={at}
          type="button"
          disabled={disabled}
          aria-label={`Point ${at + 1} of ${points.length}: ${input} to ${output}`}
          data-curve-point={at}
          className="absolute size-2.5 -translate-1/2 rounded-full bg-ground inset-ring-[1.5px] inset-ring-ink hover:bg-ink"
          style={{ left: `${(input / width) * 100}%`, top: `${heightOf(output) * 100}%` }}
          onPointerDown={(event) => press(event, at)}
          onDoubleClick={() => remove(at)}
          onKeyDown={(event) => step(event, at)}
          onKeyUp={stepping.settle}
          onBlur={stepping.settle}
        />
      ))}
      <IconButton
        size="mini"
        label="Add a point"
        disabled={disabled || points.length >= CURVE_POINT_LIMIT}
        className="absolute right-1 bottom-1 opacity-0 group-hover/curve:opacity-100 focus-visible:opacity-100"
        onPointerDown={(event) => event.stopPropagation()}
        onClick={addBetween}
      >
        <Icon name="plus" size={13} />
      </IconButton>
    </div>
  );
}
