import type { ColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { useEffect, useRef } from 'react';
import { gradedStill } from './useFrameStill.ts';

interface LookTileProps {
  label: string;
  chosen: boolean;
  disabled: boolean;
  still: ImageData | undefined;
  grade: ColorGrading;
  /** `pointed`: by the pointer, not by keys. */
  onTry: (pointed: boolean) => void;
  onLeave: () => void;
  onChoose: () => void;
}

/** A look on the frame that is seen now. Pointing at it tries it on, a press keeps it. */
export function LookTile({ label, chosen, disabled, still, grade, onTry, onLeave, onChoose }: LookTileProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const wanted = JSON.stringify(grade);
  useEffect(() => {
    if (!still) return;
    // One tile after the other, and none before what the hand does.
    const waiting = requestIdleCallback(
      () => {
        const image = gradedStill(still, JSON.parse(wanted) as ColorGrading);
        canvas.current!.width = image.width;
        canvas.current!.height = image.height;
        canvas.current!.getContext('2d')!.putImageData(image, 0, 0);
      },
      { timeout: 1_000 },
    );
    return () => cancelIdleCallback(waiting);
  }, [still, wanted]);
  return (
    <button
      type="button"
      aria-pressed={chosen}
      disabled={disabled}
      className="group/look w-[68px] flex-none text-left text-micro disabled:opacity-50"
      onPointerEnter={() => disabled || onTry(true)}
      onFocus={() => onTry(false)}
      onPointerLeave={onLeave}
      onBlur={onLeave}
      onClick={onChoose}
    >
      <canvas
        ref={canvas}
        aria-hidden
        className="block h-10 w-full rounded-[5px] bg-sunk object-cover group-aria-pressed/look:outline-2 group-aria-pressed/look:outline-offset-1 group-aria-pressed/look:outline-focus"
      />
      <span className="mt-1 block truncate text-ink-2 group-aria-pressed/look:font-strong group-aria-pressed/look:text-ink">
        {label}
      </span>
    </button>
  );
}
