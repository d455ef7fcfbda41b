/*
 * Draws a text field and a brightness slider over the wheel state that the caller owns; while
 * something is being typed, that text is shown in place of the held colour.
 */
import { Field } from '../controls/Field.tsx';
import { Slider } from '../controls/Slider.tsx';
import type { ColorWheelState } from './useColorWheel.ts';

/** The colour as text, and how bright it is. */
export function ColorFields({ wheel }: { wheel: ColorWheelState }) {
  // Passes only `value`, so hue and saturation stay as held. A colour darker than 0.25 shows at
  // the slider's lower end but changes only once the slider is moved.
  const setValue = (value: number) => wheel.set({ value });
  return (
    <div className="flex flex-col gap-2">
      <Field
        aria-label="Hex color"
        spellCheck={false}
        autoComplete="off"
        icon={
          <span
            className="size-[18px] flex-none rounded-clip inset-ring inset-ring-line"
            style={{ background: wheel.hex }}
          />
        }
        value={wheel.typed ?? wheel.hex}
        onChange={(event) => wheel.type(event.currentTarget.value)}
        onBlur={wheel.endTyping}
        className="font-mono uppercase"
      />
      <Slider
        label="Brightness"
        min={0.25}
        max={1}
        step={0.01}
        value={Math.max(0.25, wheel.hsv.value)}
        onPreview={setValue}
        onCommit={setValue}
      />
    </div>
  );
}
