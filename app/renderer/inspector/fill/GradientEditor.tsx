/*
 * Draws the rows for one gradient and turns every gesture into a whole new GradientValue for the
 * parent. The gradient itself comes in as a prop; the state kept here is the index of the chosen
 * stop, which the stop rows and the keys work on. Edits that move or add a stop go through one
 * helper that sorts the stops and lets the index follow its stop. Drags, arrow keys and number
 * fields preview while they run and commit at the end, so the display follows only if the parent
 * hands the previewed value back.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { useStepping } from '@vantora/kit/controls/useStepping.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { FlatToggle } from '@vantora/kit/inspector/FlatToggle.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { useState, type KeyboardEvent, type PointerEvent } from 'react';
import { ColorButton } from '../../stage/ColorButton.tsx';
import { FlatSegmented } from '../rows/FlatSegmented.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';
import { formatGradient, gradientColorAt, inOrder, type GradientValue } from './gradient.ts';

interface GradientEditorProps {
  value: GradientValue;
  disabled: boolean;
  /** While the hand is at it: show it, save nothing. */
  onPreview: (value: GradientValue) => void;
  onCommit: (value: GradientValue) => void;
  /**
   * Takes the changes of the stop colour, which come from a control with no separate preview and
   * commit here.
   */
  onRest: (value: GradientValue) => void;
}

/**
 * Whole per cent within the bar: 33.4 becomes 33 and 104 becomes 100.
 */
const clamped = (value: number) => Math.round(Math.min(100, Math.max(0, value)));

/** A gradient by its stops. A press on the bar adds one in the colour that is there; Delete takes the chosen one out. */
export function GradientEditor({ value, disabled, onPreview, onCommit, onRest }: GradientEditorProps) {
  const [chosen, setChosen] = useState(0);
  const stepping = useStepping();
  const { kind, stops, angle, centerX, centerY, shape, repeating } = value;
  // The index can outlive its stop when a value with fewer stops comes in: with 3 chosen and two
  // stops left, this gives 1. It relies on there being a stop at all, as an empty list would give
  // -1.
  const at = Math.min(chosen, stops.length - 1);
  const stop = stops[at]!;
  // Sets the chosen index through `arranged`, so it belongs in event handlers and not in
  // rendering.
  const withStop = (changed: Partial<typeof stop>) =>
    arranged({ ...value, stops: stops.with(at, { ...stop, ...changed }) }, at);

  /** With the stops in their order on the line; `held` stays the chosen one. */
  function arranged(next: GradientValue, held: number): GradientValue {
    // With stops at 0, 50 and 100, moving the first to 60 gives the order 50, 60, 100, and the
    // held index goes from 0 to 1.
    const ordered = inOrder(next, held);
    setChosen(ordered.held);
    return ordered.value;
  }

  function add(press: PointerEvent<HTMLElement>) {
    // A press on a stop's button bubbles up to the bar; without the target check it would add
    // another stop there. The bar is a span and cannot be disabled itself, so that is checked here
    // too.
    if (disabled || press.button !== 0 || press.target !== press.currentTarget) return;
    const { left, width } = press.currentTarget.getBoundingClientRect();
    // A press 50 pixels into a bar of 200 gives 25.
    addAt(clamped(((press.clientX - left) / width) * 100));
  }
  function addAt(position: number) {
    // The colour is read from the stops as they are before the new one joins them, so the new stop
    // blends into what is shown.
    const made = { color: gradientColorAt(value, position), position };
    // The new stop is put at the end, so the old length is its index until the sort; this also
    // makes it the chosen one.
    onCommit(arranged({ ...value, stops: [...stops, made] }, stops.length));
  }
  /** Half way to the next one, or from the last to the one before. */
  function addBeside() {
    trackPanelControl('button', 'Add stop');
    // With stops at 0, 40 and 100, the middle one chosen gives 70, and so does the last one. One
    // of the two neighbours exists as long as there are two stops.
    addAt(clamped((stop.position + (stops[at + 1] ?? stops[at - 1]!).position) / 2));
  }
  function remove() {
    // The button is disabled at two stops, but the Delete key comes here as well.
    if (stops.length <= 2) return;
    trackPanelControl('button', 'Remove stop');
    // The choice falls back to the first stop. `at` keeps its value for the rest of this call, so
    // the line below still takes out the right one.
    setChosen(0);
    onCommit({ ...value, stops: stops.toSpliced(at, 1) });
  }
  function drag(press: PointerEvent<HTMLElement>, index: number) {
    if (disabled || press.button !== 0) return;
    setChosen(index);
    // The parent is the bar, whose width stands for the whole 100 per cent; the handle's own width
    // would not do.
    const { width } = press.currentTarget.parentElement!.getBoundingClientRect();
    // Start place and stops are those of the press. Each move is reckoned from them, so rounding
    // does not add up over a long drag.
    const from = stops[index]!;
    let latest: GradientValue | undefined;
    followPointer(press, {
      onMove({ x }) {
        // From 20, with x at 30 on a bar of 200, the stop comes to 35.
        const position = clamped(from.position + (x / width) * 100);
        // `index` fits the stops captured at the press, even after the sort has moved the stop
        // past others in the previews.
        latest = arranged({ ...value, stops: stops.with(index, { ...from, position }) }, index);
        onPreview(latest);
      },
      onEnd(kept) {
        // A press without a move calls neither, so it only chooses the stop. A drag that is not
        // kept previews the value from before it, which takes the earlier previews back.
        if (latest) (kept ? onCommit : onPreview)(kept ? latest : value);
      },
    });
  }
  function onKeyDown(event: KeyboardEvent) {
    // Other keys give undefined and are let through untouched, so Tab still moves the focus.
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (step === undefined && event.key !== 'Delete' && event.key !== 'Backspace') return;
    event.preventDefault();
    // Keeps the arrows and Delete from the handlers of enclosing elements, which may give them
    // another meaning.
    event.stopPropagation();
    if (step === undefined) return remove();
    // Shift makes the step ten: from 95 to the right it ends at 100, not 105.
    const moved = withStop({ position: clamped(stop.position + step * (event.shiftKey ? 10 : 1)) });
    onPreview(moved);
    // The preview is shown at once, while the commit is left to the stepping helper, which the
    // handles settle on key up and on blur.
    stepping.step(() => onCommit(moved));
  }

  // The bar is painted as a linear, unrepeated gradient at 90 degrees whatever the kind, so that
  // its colours run from left to right and lie under the handles placed by per cent.
  return (
    <>
      <PropertyRow name="">
        <span
          className="relative mb-2 h-4 flex-1 rounded-clip inset-ring inset-ring-line"
          style={{
            background: formatGradient({
              ...value,
              kind: 'linear',
              angle: 90,
              repeating: false,
            }),
          }}
          onPointerDown={add}
        >
          {stops.map(({ color, position }, index) => (
            <button
              key={index}
              type="button"
              role="slider"
              aria-label={`Stop ${index + 1}`}
              aria-valuemin={0}
              aria-valuemax={100}
              aria-valuenow={position}
              disabled={disabled}
              data-chosen={index === at ? '' : undefined}
              className="absolute top-2 size-3 -translate-x-1/2 touch-none rounded-full ring-2 ring-ground inset-ring inset-ring-line-control data-chosen:ring-ink"
              style={{ left: `${position}%`, background: color }}
              onPointerDown={(press) => drag(press, index)}
              onFocus={() => setChosen(index)}
              onKeyDown={onKeyDown}
              onKeyUp={stepping.settle}
              onBlur={stepping.settle}
            />
          ))}
        </span>
        <IconButton size="mini" label="Add a stop beside the chosen one" disabled={disabled} onClick={addBeside}>
          <Icon name="plus" size={13} />
        </IconButton>
      </PropertyRow>
      <PropertyRow name="Stop" own>
        <ColorButton
          label="Stop color"
          value={stop.color}
          disabled={disabled}
          onChange={(color) => onRest(withStop({ color }))}
        />
        <NumberField
          label="Stop position"
          showLabel={false}
          unit="%"
          min={0}
          max={100}
          className="w-[52px]"
          value={stop.position}
          disabled={disabled}
          onPreview={(position) => onPreview(withStop({ position }))}
          onCommit={(position) => onCommit(withStop({ position }))}
        />
        <IconButton size="mini" label="Remove this stop" disabled={disabled || stops.length <= 2} onClick={remove}>
          <Icon name="minus" size={13} />
        </IconButton>
      </PropertyRow>
      {kind !== 'radial' && (
        <FlatSlider
          label="Angle"
          unit="°"
          min={0}
          max={360}
          value={angle}
          own
          disabled={disabled}
          onPreview={(next) => onPreview({ ...value, angle: next })}
          onCommit={(next) => onCommit({ ...value, angle: next })}
        />
      )}
      {kind === 'radial' && (
        <FlatSegmented
          label="Shape"
          value={shape}
          options={[
            { value: 'circle', label: 'Circle' },
            { value: 'ellipse', label: 'Ellipse' },
          ]}
          own
          disabled={disabled}
          onChange={(next) => onCommit({ ...value, shape: next })}
        />
      )}
      {kind !== 'linear' && (
        <PropertyRow name="Middle" own={centerX !== 50 || centerY !== 50}>
          {(['centerX', 'centerY'] as const).map((axis) => (
            <NumberField
              key={axis}
              label={axis === 'centerX' ? 'X' : 'Y'}
              unit="%"
              className="flex-1"
              value={value[axis]}
              disabled={disabled}
              onPreview={(next) => onPreview({ ...value, [axis]: next })}
              onCommit={(next) => onCommit({ ...value, [axis]: next })}
            />
          ))}
        </PropertyRow>
      )}
      <FlatToggle
        label="Repeat"
        checked={repeating}
        disabled={disabled}
        onTrack={trackPanelControl}
        onChange={(next) => onCommit({ ...value, repeating: next })}
      />
    </>
  );
}
