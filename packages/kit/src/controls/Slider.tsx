import { Slider as BaseSlider } from '@base-ui/react/slider';
import type { CSSProperties } from 'react';
import { classNames } from '../classNames.ts';
import type { PreviewState } from '../previewState.ts';
import { useHeldValue } from './useHeldValue.ts';

interface SliderProps extends PreviewState {
  label: string;
  value: number;
  min: number;
  max: number;
  step?: number | undefined;
  /** While the thumb moves: show it, save nothing. */
  onPreview?: ((value: number) => void) | undefined;
  /** On release, also of an arrow key. */
  onCommit: (value: number) => void;
  /** How a screen reader says a value. */
  valueText?: ((value: number) => string) | undefined;
  /** Marks the middle of a range that goes both ways. */
  centerTick?: boolean | undefined;
  /** A fader: it fills the height that it is given. */
  upright?: boolean | undefined;
  disabled?: boolean | undefined;
  className?: string | undefined;
}

export function Slider({
  label,
  value,
  min,
  max,
  step = 1,
  onPreview,
  onCommit,
  valueText,
  centerTick,
  upright,
  disabled,
  className,
  ...state
}: SliderProps) {
  const held = useHeldValue(value, onCommit);
  const now = held.shown ?? value;
  return (
    <BaseSlider.Root
      value={now}
      min={min}
      max={max}
      step={step}
      disabled={disabled}
      orientation={upright ? 'vertical' : 'horizontal'}
      thumbAlignment="edge"
      onValueChange={(next) => {
        held.move(next);
        onPreview?.(next);
      }}
      onValueCommitted={(next, { reason }) => (reason === 'keyboard' ? held.step(next) : held.leave(next))}
      onKeyUp={held.settle}
      onBlur={held.settle}
      className={classNames('group data-disabled:opacity-40', !upright && 'min-w-10 flex-1', className)}
    >
      <BaseSlider.Control
        className={classNames(
          'relative flex touch-none select-none',
          upright ? 'h-full w-4 justify-center' : 'h-4 items-center',
        )}
      >
        <BaseSlider.Track
          className={classNames('rounded-[2px] bg-line-strong', upright ? 'h-full w-[3px]' : 'h-[3px] w-full')}
        >
          {centerTick ? (
            <>
              <i className="absolute h-full bg-ink-2" style={fromMiddle((now - min) / (max - min))} />
              <i className="absolute top-1/2 left-1/2 h-[7px] w-px -translate-y-1/2 bg-ink-3" />
            </>
          ) : (
            <BaseSlider.Indicator className="rounded-[2px] bg-ink-2" />
          )}
          <BaseSlider.Thumb
            {...state}
            getAriaLabel={() => label}
            getAriaValueText={valueText && ((_, shown) => valueText(shown))}
            className="size-3 rounded-full bg-ink ring-2 ring-ground transition-[scale] motion-safe:group-hover:scale-115 motion-safe:hover:scale-115 has-focus-visible:outline-2 has-focus-visible:outline-offset-2 has-focus-visible:outline-focus"
          />
        </BaseSlider.Track>
      </BaseSlider.Control>
    </BaseSlider.Root>
  );
}

/** Between the middle of the track and that of the thumb, which never leaves it. */
function fromMiddle(share: number): CSSProperties {
  const [left, right] = [Math.min(0.5, share), 1 - Math.max(0.5, share)].map(
    (place) => `calc(${place} * (100% - 12px) + 6px)`,
  );
  return { left, right };
}
