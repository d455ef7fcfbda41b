import { colorCurveLut } from '@vantora/core/grading/curveTables.ts';
import type { CurveKey } from '@vantora/core/grading/gradingKeys.data.ts';
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { useMemo, useRef, useState, type PointerEvent } from 'react';
import { trackPanelControl } from '../trackPanelControl.ts';
import { addCurvePoint } from './curvePoints.ts';
import { analyseScopes } from './scopes.ts';
import type { Grade } from './useGrade.ts';

const channels: Record<CurveKey, { label: string; ink: string }> = {
  master: { label: 'All', ink: 'var(--ink)' },
  red: { label: 'Red', ink: '#d9583f' },
  green: { label: 'Green', ink: '#4f9a5b' },
  blue: { label: 'Blue', ink: '#3f78cf' },
};
const tone = { kind: 'rgb', min: 0, max: 1 } as const;
const straight: [number, number][] = [
  [0, 0],
  [1, 1],
];

/** How light each tone becomes, over how much there is of it in the frame. */
export function CurveEditor({ look, still, disabled }: { look: Grade; still?: ImageData; disabled: boolean }) {
  const [channel, setChannel] = useState<CurveKey>('master');
  const box = useRef<HTMLDivElement>(null);
  const { grade } = look;
  const points = grade.curves[channel].length > 0 ? grade.curves[channel] : straight;
  const line = useMemo(() => [...colorCurveLut(points, 64)].map((value, at) => `${at / 63},${1 - value}`), [points]);
  const hills = useMemo(() => {
    if (!still) return '';
    const { histogram } = analyseScopes(still.data, still.width, still.height);
    const tallest = Math.max(...histogram.subarray(2, 254), 1);
    return [...histogram].map((count, at) => `${at / 255},${1 - Math.min(1, count / tallest) * 0.8}`).join(' ');
  }, [still]);
  const withPoints = (next: [number, number][]) => ({ ...grade, curves: { ...grade.curves, [channel]: next } });

  function press(event: PointerEvent<HTMLElement>, taken?: number) {
    if (event.button !== 0 || disabled) return;
    event.stopPropagation();
    const { left, top, width, height } = box.current!.getBoundingClientRect();
    const placeOf = ({ clientX, clientY }: Pick<PointerEvent, 'clientX' | 'clientY'>) =>
      [
        Math.round(Math.min(1, Math.max(0, (clientX - left) / width)) * 1_000) / 1_000,
        Math.round(Math.min(1, Math.max(0, 1 - (clientY - top) / height)) * 1_000) / 1_000,
      ] as const;
    const added = taken === undefined ? addCurvePoint(points, ...placeOf(event), tone) : { points, selected: taken };
    if (!added) return;
    const { selected } = added;
    const [before, after] = [added.points[selected - 1]?.[0], added.points[selected + 1]?.[0]];
    let latest = added.points;
    if (taken === undefined) look.show(withPoints(latest));
    followPointer(event, {
      onMove(_, moved) {
        const [x, y] = placeOf(moved);
        // The ends keep their tones, and no point passes another.
        const input =
          before === undefined ? 0 : after === undefined ? 1 : Math.min(after - 0.01, Math.max(before + 0.01, x));
        latest = added.points.with(selected, [input, y]);
        look.show(withPoints(latest));
      },
      onEnd(kept) {
        trackPanelControl('slider', `${channels[channel].label} curve`);
        if (!kept) look.leave();
        else if (latest !== points) void look.commit(withPoints(latest));
      },
    });
  }

  return (
    <div className="relative my-2">
      <div
        ref={box}
        role="group"
        aria-label={`${channels[channel].label} curve`}
        title="Press to add a point, drag it, double-click to remove it"
        className="relative h-26 touch-none rounded-[6px] bg-sunk"
        onPointerDown={(event) => press(event)}
      >
        <svg viewBox="0 0 1 1" preserveAspectRatio="none" aria-hidden className="size-full overflow-visible fill-none">
          <polygon points={`0,1 ${hills} 1,1`} className="fill-line-strong" />
          <path d="M.25 0V1M.5 0V1M.75 0V1M0 .5H1" className="stroke-line" vectorEffect="non-scaling-stroke" />
          <polyline
            points={line.join(' ')}
            stroke={channels[channel].ink}
            strokeWidth={1.5}
            vectorEffect="non-scaling-stroke"
          />
        </svg>
        {points.map(([input, output], at) => (
          <i
            key={at}
            data-curve-point={at}
            className="absolute size-2.5 -translate-1/2 rounded-full bg-ground inset-ring-[1.5px] inset-ring-ink hover:bg-ink"
            style={{ left: `${input * 100}%`, top: `${(1 - output) * 100}%` }}
            onPointerDown={(event) => press(event, at)}
            onDoubleClick={() =>
              !disabled && at > 0 && at < points.length - 1 && void look.commit(withPoints(points.toSpliced(at, 1)))
            }
          />
        ))}
      </div>
      <div role="group" aria-label="Curve of" className="absolute top-1.5 left-2 flex items-center gap-1.5 text-micro">
        {(Object.keys(channels) as CurveKey[]).map((key) => (
          <button
            key={key}
            type="button"
            aria-label={channels[key].label}
            aria-pressed={channel === key}
            className="rounded-full font-strong text-ink-2 aria-pressed:text-ink aria-pressed:outline-1 aria-pressed:outline-offset-2 aria-pressed:outline-line-control"
            onClick={() => setChannel(key)}
          >
            {key === 'master' ? (
              'All'
            ) : (
              <i className="block size-2.5 rounded-full" style={{ background: channels[key].ink }} />
            )}
          </button>
        ))}
      </div>
    </div>
  );
}
