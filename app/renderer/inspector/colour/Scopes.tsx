/*
 * Measures a still after grading it and draws the result on a canvas that is also a button. Each
 * change of still, grade, colour table or mode asks for one idle callback, which runs
 * `gradedStill`, `analyseScopes` and `drawScope` in that order. The mode is the only state kept
 * here, and a press moves it on.
 */
import type { ColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { useEffect, useRef, useState } from 'react';
import { trackPanelControl } from '../trackPanelControl.ts';
import { analyseScopes, drawScope, type ScopeMode } from './scopes.ts';
import { gradedStill } from './useFrameStill.ts';
import { useLut } from './useLut.ts';

const modes: Record<ScopeMode, string> = {
  waveform: 'Brightness',
  parade: 'Red, green, blue',
  vectorscope: 'Colours',
  histogram: 'Tones',
};
/**
 * The order of the keys in `modes` is the order in which presses go through them.
 */
const order = Object.keys(modes) as ScopeMode[];

/** The frame as it is graded now, measured. A press shows the next measure. */
export function Scopes({ still, grade }: { still: ImageData; grade: ColorGrading }) {
  const [mode, setMode] = useState<ScopeMode>('waveform');
  const canvas = useRef<HTMLCanvasElement>(null);
  const lut = useLut(grade.lut?.src);
  useEffect(() => {
    // After the film, which shows the same change: it keeps up with the hand, and this where there is time.
    const drawing = requestIdleCallback(
      () => {
        // `gradedStill` paints on a copy, so the same still can be graded again. While the table
        // loads `lut` is null; its arrival runs the effect once more.
        const { data, width, height } = gradedStill(still, grade, lut);
        drawScope(canvas.current!, mode, analyseScopes(data, width, height));
      },
      { timeout: 500 },
    );
    // Drops a drawing that has not begun, so that an older grade is not drawn after a newer one,
    // nor on a canvas that has gone.
    return () => cancelIdleCallback(drawing);
  }, [still, grade, lut, mode]);
  return (
    <button
      type="button"
      aria-label={`Scope: ${modes[mode]}`}
      title="Show the next scope"
      className="relative my-2 block w-full overflow-hidden rounded-[6px]"
      onClick={() => {
        trackPanelControl('button', 'scope');
        // The remainder closes the round: from the last mode, index 3, (3 + 1) % 4 leads back to
        // 0.
        setMode(order[(order.indexOf(mode) + 1) % order.length]!);
      }}
    >
      <canvas ref={canvas} width={592} height={mode === 'vectorscope' ? 592 : 150} className="block w-full" />
      <span className="absolute bottom-1 left-2 text-micro text-white">{modes[mode]}</span>
    </button>
  );
}
