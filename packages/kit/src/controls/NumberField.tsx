import { use, useId, useLayoutEffect, useRef, type KeyboardEvent, type PointerEvent } from 'react';
import { classNames } from '../classNames.ts';
import type { PreviewState } from '../previewState.ts';
import { followPointer } from './followPointer.ts';
import { fitNumber, readNumber, stepNumber, type NumberRange } from './numberText.ts';
import { NameHandle } from './nameHandle.ts';
import { useDraft } from './useDraft.ts';
import { useHeldValue } from './useHeldValue.ts';

interface NumberFieldProps extends NumberRange, PreviewState {
  /** Stands in the field and is the handle that drags the number. */
  label: string;
  /** Off where the name stands beside the field, which then is the handle. */
  showLabel?: boolean | undefined;
  /** `null` where the chosen things differ, or nothing is set. */
  value: number | null;
  unit?: string | undefined;
  /** How it is written and read, where that is not as a plain number: moments of the film. */
  form?: { write: (value: number) => string; read: (text: string) => number | null } | undefined;
  /** While the number is dragged or stepped: show it, save nothing. */
  onPreview?: ((value: number) => void) | undefined;
  /** While it is typed: the number so far, `null` where that is none in range and when the typing ends. */
  onTyping?: ((value: number | null) => void) | undefined;
  /** The new number: typed and left, stepped by an arrow, or dragged and released. */
  onCommit: (value: number) => void;
  disabled?: boolean | undefined;
  className?: string | undefined;
}

/** Pixels that a press may tremble before it drags. */
const slack = 2;

/** A number that is typed, stepped with the arrows, or dragged by its name. Shift is coarse, Alt is fine. */
export function NumberField({
  label,
  showLabel = true,
  value,
  unit = '',
  form = { write: (number) => `${fitNumber(number, {})}${unit}`, read: readNumber },
  min,
  max,
  step,
  onPreview,
  onTyping,
  onCommit,
  disabled,
  className,
  'data-preview-state': previewState,
}: NumberFieldProps) {
  const id = useId();
  const input = useRef<HTMLInputElement>(null);
  const range = { min, max, step };
  const held = useHeldValue(value, onCommit);
  const { shown } = held;
  const written = shown === null ? '' : form.write(shown);
  const draft = useDraft(written, (text) => {
    const typed = form.read(text);
    if (typed !== null) onCommit(fitNumber(typed, range));
  });

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') event.currentTarget.blur();
    if (event.key === 'Escape' && draft.typing) {
      event.stopPropagation();
      draft.drop();
      onTyping?.(null);
    }
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (direction === undefined) return;
    event.preventDefault();
    const next = stepNumber((draft.typing ? form.read(draft.text) : null) ?? shown ?? 0, direction, range, event);
    draft.drop();
    held.step(next);
    onPreview?.(next);
  }

  function onLabelPress(press: PointerEvent<Element>) {
    if (press.button !== 0 || disabled) return;
    press.preventDefault();
    draft.settle();
    const from = shown ?? 0;
    let latest: number | undefined;
    followPointer(press, {
      onMove({ x }, event) {
        if (latest === undefined && Math.abs(x) <= slack) return;
        latest = stepNumber(from, Math.round(x), range, event);
        held.move(latest);
        onPreview?.(latest);
      },
      onEnd(kept) {
        if (latest === undefined) takeWhole(input.current);
        else if (kept) held.leave(latest);
        else {
          held.drop();
          onPreview?.(from);
        }
      },
    });
  }

  const lend = use(NameHandle);
  const pressed = useRef(onLabelPress);
  useLayoutEffect(() => void (pressed.current = onLabelPress));
  useLayoutEffect(() => (showLabel ? undefined : lend?.((press) => pressed.current(press))), [lend, showLabel]);

  const dragging = held.inHand;
  return (
    <span
      data-preview-state={previewState}
      data-dragging={dragging || undefined}
      className={classNames(
        'inline-flex h-tool min-w-0 items-center overflow-hidden rounded-[5px] bg-sunk text-tool',
        disabled
          ? 'text-ink-off'
          : 'hover:inset-ring hover:inset-ring-line-strong data-dragging:inset-ring data-dragging:inset-ring-focus',
        'has-[input:focus]:outline-2 has-[input:focus]:-outline-offset-1 has-[input:focus]:outline-focus',
        className,
      )}
    >
      {showLabel && (
        <label
          htmlFor={id}
          onPointerDown={onLabelPress}
          className={classNames(
            'flex h-full flex-none items-center pl-[7px] select-none',
            disabled ? '' : 'cursor-ew-resize touch-none',
            dragging ? 'text-accent-ink' : disabled ? '' : 'text-ink-3',
          )}
        >
          {label}
        </label>
      )}
      <input
        ref={input}
        id={id}
        aria-label={showLabel ? undefined : label}
        inputMode="decimal"
        autoComplete="off"
        disabled={disabled}
        placeholder="–"
        value={draft.text}
        data-nothing-typed={draft.typing ? undefined : ''}
        size={Math.max(2, draft.text.length)}
        onMouseDown={(event) => {
          // The first press takes the whole number, so that typing replaces it; the next one sets the caret.
          if (document.activeElement === event.currentTarget) return;
          event.preventDefault();
          takeWhole(event.currentTarget);
        }}
        onChange={({ currentTarget: { value: text } }) => {
          draft.type(text);
          const typed = form.read(text);
          onTyping?.(typed !== null && typed >= (min ?? -Infinity) && typed <= (max ?? Infinity) ? typed : null);
        }}
        onBlur={() => {
          if (draft.typing) onTyping?.(null);
          draft.settle();
          held.settle();
        }}
        onKeyDown={onKeyDown}
        onKeyUp={held.settle}
        className="figures field-sizing-content h-full min-w-0 flex-1 bg-transparent pr-[7px] pl-1.5 text-right outline-none"
      />
    </span>
  );
}

function takeWhole(input: HTMLInputElement | null) {
  input?.focus();
  input?.select();
}
