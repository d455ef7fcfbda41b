/*
 * Paints the still on a canvas with part of the grade applied and lets the user choose a point on
 * it. Pointer and arrows both move the one position in `at`, which also places the ring; a click,
 * Enter or Space then samples the painted pixels there and hands the key to `onPick`. Escape calls
 * `onCancel`.
 */
import {
  normalizeVnaColorGrading,
  type ColorGrading,
  type SecondaryCorrection,
} from '@vantora/core/grading/normalizeGrading.ts';
import { useEffect, useRef, useState, type KeyboardEvent } from 'react';
import { sampleSecondaryKey } from './sampleSecondaryKey.ts';
import { gradedStill } from './useFrameStill.ts';

interface ColourPickProps {
  still: ImageData;
  grade: ColorGrading;
  onPick: (key: SecondaryCorrection['key']) => void;
  onCancel: () => void;
}

const neutral = normalizeVnaColorGrading({})!;
/**
 * A share of the picture's width or height, so fifty presses cross it from edge to edge at any
 * size.
 */
const STEP = 0.02;
const arrows: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-STEP, 0],
  ArrowRight: [STEP, 0],
  ArrowUp: [0, -STEP],
  ArrowDown: [0, STEP],
};

/** The frame, to take a colour from: with a press, or with the arrows and Enter. */
export function ColourPick({ still, grade, onPick, onCancel }: ColourPickProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  // Kept in a ref because `take` reads it on demand and nothing in the markup depends on it. The
  // effect fills it before anything can be picked.
  const shown = useRef<ImageData>(undefined);
  // Shares from 0 to 1 instead of pixels, so the same pair serves both the ring on the scaled
  // canvas and the lookup in the full still.
  const [at, setAt] = useState<readonly [x: number, y: number]>([0.5, 0.5]);
  useEffect(() => {
    // Corrections of single colours see what light, wheels and curves have made of the picture.
    const { adjust, wheels, curves, hueCurves } = grade;
    shown.current = gradedStill(still, { ...neutral, adjust, wheels, curves, hueCurves });
    // Setting the size of a canvas empties it, so this has to come before the pixels are put in.
    canvas.current!.width = still.width;
    canvas.current!.height = still.height;
    canvas.current!.getContext('2d')!.putImageData(shown.current, 0, 0);
    canvas.current!.focus();
  }, [still, grade]);

  function take([x, y]: readonly [number, number]) {
    const { data, width, height } = shown.current!;
    // The shares become pixels of the still: 0.25 of a width of 1920 is column 480. When no key
    // comes back, nothing is picked and the choice stays open.
    const key = sampleSecondaryKey(data, width, height, x * width, y * height);
    if (key) onPick(key);
  }
  function steer(event: KeyboardEvent) {
    const [right, down] = arrows[event.key] ?? [0, 0];
    const isKnown = right !== 0 || down !== 0 || ['Enter', ' ', 'Escape'].includes(event.key);
    if (!isKnown) return;
    event.preventDefault();
    event.stopPropagation();
    // With Escape dealt with, a key that does not move can only be Enter or Space. The limit of
    // 0.99 keeps the point inside the last column and row: from 0.98 a step to the right gives
    // 0.99, not 1.
    if (event.key === 'Escape') onCancel();
    else if (right === 0 && down === 0) take(at);
    else setAt([Math.min(0.99, Math.max(0, at[0] + right)), Math.min(0.99, Math.max(0, at[1] + down))]);
  }
  return (
    <figure className="my-2">
      <figcaption className="mb-1 text-ink-3">Press the colour that is to change.</figcaption>
      <div className="relative">
        <canvas
          ref={canvas}
          role="button"
          tabIndex={0}
          aria-label="Pick a colour of the picture"
          className="block w-full cursor-crosshair rounded-[6px]"
          onPointerMove={({ currentTarget, clientX, clientY }) => {
            // The canvas is stretched to the width of the panel, so the position is measured
            // against its box on the screen and not against its own pixel size.
            const { left, top, width, height } = currentTarget.getBoundingClientRect();
            setAt([(clientX - left) / width, (clientY - top) / height]);
          }}
          onClick={() => take(at)}
          onKeyDown={steer}
        />
        <i
          className="pointer-events-none absolute size-3 -translate-1/2 rounded-full outline outline-black inset-ring-[1.5px] inset-ring-white"
          style={{ left: `${at[0] * 100}%`, top: `${at[1] * 100}%` }}
        />
      </div>
    </figure>
  );
}
