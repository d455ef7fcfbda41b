/*
 * Draws a disc for each tonal range and turns a drag or a key press on it into a hue and an
 * amount. Each change builds a complete grade with `withWheel`; it goes to `look.show` while the
 * hand moves and to `look.commit` once it is to be kept, while a drag that is given up ends in
 * `look.leave`. The dot and the percentage are drawn from `look.grade`, so they follow whatever
 * grade the parent hands back.
 */
import { VNA_COLOR_GRADING_WHEEL_KEYS, type WheelKey } from '@vantora/core/grading/gradingKeys.data.ts';
import { pickOnDisc } from '@vantora/kit/colour/useColorWheel.ts';
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { useStepping } from '@vantora/kit/controls/useStepping.ts';
import type { PointerEvent } from 'react';
import { trackPanelControl } from '../trackPanelControl.ts';
import type { Grade } from './useGrade.ts';
import { wheelKeyStep } from './wheelKeyStep.ts';

const labels: Record<WheelKey, string> = { shadows: 'Shadows', midtones: 'Middle', highlights: 'Highlights' };

/** A colour for the dark, the middle and the light parts of a picture. */
export function ColorWheels({ look, disabled }: { look: Grade; disabled: boolean }) {
  const { grade } = look;
  const stepping = useStepping();
  // Copies the grade and swaps one wheel, so the other wheels and settings stay as they are and
  // the current grade is not altered in place.
  const withWheel = (key: WheelKey, wheel: (typeof grade.wheels)[WheelKey]) => ({
    ...grade,
    wheels: { ...grade.wheels, [key]: wheel },
  });

  function drag(press: PointerEvent<HTMLElement>, key: WheelKey) {
    if (press.button !== 0 || disabled) return;
    // Measured once, at the press: `currentTarget` can be relied on only while the handler runs,
    // and the moves that follow are all reckoned from this box.
    const box = press.currentTarget.getBoundingClientRect();
    const radius = box.width / 2;
    // The end of the drag brings no position with it, so the last grade that was shown is
    // remembered here and is exactly the one committed.
    let latest = grade;
    const pick = ({ clientX, clientY }: Pick<PointerEvent, 'clientX' | 'clientY'>) => {
      // The offsets count from the middle of the disc. With its left edge at 100 and a radius of
      // 44, a pointer at 166 lies 22 to the right.
      const { hue, saturation } = pickOnDisc(clientX - box.left - radius, clientY - box.top - radius, radius);
      // A hue of 359.6 rounds to 360, and the remainder brings it back to 0, so the hue stays
      // below a full turn. The amount keeps two decimals: 0.347 becomes 0.35.
      latest = withWheel(key, { hue: Math.round(hue) % 360, amount: Math.round(saturation * 100) / 100 });
      look.show(latest);
    };
    // The press itself already picks, so a click without any movement sets a colour too.
    pick(press);
    followPointer(press, {
      onMove: (_, event) => pick(event),
      onEnd(kept) {
        trackPanelControl('slider', `${labels[key]} wheel`);
        if (kept) void look.commit(latest);
        else look.leave();
      },
    });
  }

  return (
    <div data-color-wheels className="my-2 grid grid-cols-[repeat(auto-fit,minmax(88px,1fr))] gap-2 text-micro">
      {VNA_COLOR_GRADING_WHEEL_KEYS.map((key) => {
        const { hue, amount } = grade.wheels[key];
        const angle = (hue * Math.PI) / 180;
        // Hue 0 points up and the angle grows clockwise. The drawing is 100 wide, and 46 keeps the
        // middle of the dot inside its edge: hue 90 with amount 0.5 lands at 73, 50.
        const [x, y] = [50 + Math.sin(angle) * amount * 46, 50 - Math.cos(angle) * amount * 46];
        return (
          <div key={key}>
            <div
              role="slider"
              tabIndex={disabled ? -1 : 0}
              aria-label={`${labels[key]} wheel`}
              aria-disabled={disabled}
              aria-valuemin={0}
              aria-valuemax={100}
              aria-valuenow={Math.round(amount * 100)}
              aria-valuetext={`${Math.round(amount * 100)}% of ${Math.round(hue)}°`}
              title="Drag towards a colour; double-click to clear"
              className="relative mx-auto size-22 touch-none rounded-full bg-[conic-gradient(in_oklch_longer_hue,oklch(0.65_0.13_29),oklch(0.65_0.13_28))] aria-disabled:opacity-50"
              onPointerDown={(event) => drag(event, key)}
              onDoubleClick={() => !disabled && void look.commit(withWheel(key, { hue: 0, amount: 0 }))}
              onKeyDown={(event) => {
                // A key that yields no step falls through untouched, so Tab and the like keep
                // their usual effect.
                const next = disabled ? undefined : wheelKeyStep(grade.wheels[key], event.key, event.shiftKey);
                if (!next) return;
                event.preventDefault();
                event.stopPropagation();
                look.show(withWheel(key, next));
                // The picture changes at once, while the commit is left to `stepping`, which is
                // told to settle when the key is released or the focus leaves.
                stepping.step(() => void look.commit(withWheel(key, next)));
              }}
              onKeyUp={stepping.settle}
              onBlur={stepping.settle}
            >
              <svg viewBox="0 0 100 100" aria-hidden className="absolute inset-[3px] rounded-full bg-sunk">
                <path d="M50 10V90M10 50H90" className="stroke-line-strong" />
                <path d={`M50 50L${x} ${y}`} className="stroke-ink" strokeWidth={1.5} />
                <circle cx={x} cy={y} r={6.5} className="fill-ink" />
              </svg>
            </div>
            <p className="mt-1 flex justify-between px-0.5">
              {labels[key]} <span className="figures text-ink-3">{Math.round(amount * 100)}%</span>
            </p>
          </div>
        );
      })}
    </div>
  );
}
