import { laneValueAt, readLanes } from '@vantora/core/lanes/automation.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { memo, useEffect, useRef } from 'react';
import type { SoundLevels } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { useSoundLevels } from '../studio/soundLevels.ts';

interface WaveProps {
  /** The stretch of the recording that is drawn; the whole of it where none is given. */
  from?: Seconds;
  seconds?: Seconds;
  /** The clip's `data-automation`: where its volume is turned down, the wave is lower. */
  automation?: string | undefined;
  /** How long the stretch plays in the film. */
  lasts?: Seconds;
}

interface SoundWaveProps extends WaveProps {
  projectId: string;
  path: ProjectPath;
  onDuration?: (seconds: Seconds) => void;
}

/** Pixels from one stroke to the next. */
const STEP = 2.5;
const STROKE = 1.4;

/** The outline of a project's sound in the colour of its text. */
export const SoundWave = memo(function SoundWave({ onDuration, path, projectId, ...stretch }: SoundWaveProps) {
  const levels = useSoundLevels(projectId, path);
  useEffect(() => {
    if (levels) onDuration?.(levels.bins.length * levels.binSeconds);
  }, [levels, onDuration]);
  return <LevelsWave levels={levels} {...stretch} />;
});

/** The same for a sound whose levels are known to whoever shows it. */
export function LevelsWave({
  automation,
  from = 0,
  lasts,
  levels,
  seconds,
}: WaveProps & { levels: SoundLevels | undefined }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const element = canvas.current!;
    if (!levels) return;
    const volume = readLanes(automation).find(({ target, points }) => target === 'volume' && points.length > 0);
    const whole = seconds ?? levels.bins.length * levels.binSeconds;
    const draw = () =>
      drawWave(element, levels, from, whole, (share) =>
        volume ? (laneValueAt(volume, share * (lasts ?? whole)) ?? 1) : 1,
      );
    const observer = new ResizeObserver(draw);
    observer.observe(element);
    const looks = new MutationObserver(draw);
    looks.observe(document.documentElement, { attributeFilter: ['data-chrome', 'data-look'] });
    return () => {
      observer.disconnect();
      looks.disconnect();
    };
  }, [levels, from, seconds, automation, lasts]);

  return <canvas ref={canvas} aria-hidden className="block size-full" />;
}

function drawWave(
  canvas: HTMLCanvasElement,
  { bins, binSeconds }: SoundLevels,
  from: Seconds,
  seconds: Seconds,
  gainAt: (share: number) => number,
) {
  const { clientWidth: width, clientHeight: height } = canvas;
  const ratio = devicePixelRatio;
  // No screen shows a wider canvas, and no browser draws one.
  canvas.width = Math.min(width * ratio, 8_000);
  canvas.height = height * ratio;
  const context = canvas.getContext('2d')!;
  context.scale(canvas.width / width, ratio);
  context.fillStyle = getComputedStyle(canvas).color;
  const loudest = Math.max(0.05, ...bins.slice(0, 50_000));
  const perStroke = (seconds / width) * STEP;
  for (let x = 0; x < width; x += STEP) {
    const start = from + (x / STEP) * perStroke;
    const first = Math.floor(start / binSeconds);
    const last = Math.max(first + 1, Math.ceil((start + perStroke) / binSeconds));
    let peak = 0;
    for (let bin = first; bin < last; bin += 1) peak = Math.max(peak, bins[bin] ?? 0);
    const gain = gainAt((x + STEP / 2) / width);
    const tall = Math.min(height, Math.max(1, (peak / loudest) * gain * height));
    context.fillRect(x, (height - tall) / 2, STROKE, tall);
  }
}
