/*
 * Edits the tone curves of a grade, one channel at a time, over a histogram of the current frame.
 * The chosen channel's points are turned into a sampled line, and `CurveBox` hands back new lists
 * that are put into a copy of the grade, to be shown or committed through `look`. The histogram
 * follows the frame alone and is not computed again while a point is dragged.
 */
import { colorCurveLut } from '@vantora/core/grading/curveTables.ts';
import type { CurveKey } from '@vantora/core/grading/gradingKeys.data.ts';
import { useMemo, useState } from 'react';
import { CurveBox } from './CurveBox.tsx';
import type { CurvePoint } from './curvePoints.ts';
import { analyseScopes } from './scopes.ts';
import type { Grade } from './useGrade.ts';

const channels: Record<CurveKey, { label: string; ink: string }> = {
  master: { label: 'All', ink: 'var(--ink)' },
  red: { label: 'Red', ink: '#d9583f' },
  green: { label: 'Green', ink: '#4f9a5b' },
  blue: { label: 'Blue', ink: '#3f78cf' },
};
const tone = { kind: 'rgb', min: 0, max: 1 } as const;
/**
 * Stands in for a channel without points. Being one shared array, it also lets the memo of the
 * line hold between renders.
 */
const straight: CurvePoint[] = [
  [0, 0],
  [1, 1],
];

/** How light each tone becomes, over how much there is of it in the frame. */
export function CurveEditor({ look, still, disabled }: { look: Grade; still?: ImageData; disabled: boolean }) {
  const [channel, setChannel] = useState<CurveKey>('master');
  const { grade } = look;
  // The two ends shown here are not in the grade until an edit writes them with the rest of the
  // list.
  const points = grade.curves[channel].length > 0 ? grade.curves[channel] : straight;
  const line = useMemo(() => [...colorCurveLut(points, 64)], [points]);
  const hills = useMemo(() => {
    if (!still) return '';
    const { histogram } = analyseScopes(still.data, still.width, still.height);
    // The two lowest and two highest tones are left out of the measure, so a frame with much pure
    // black or white does not flatten the rest. The 1 prevents a division by zero when the
    // remaining counts are all zero.
    const tallest = Math.max(...histogram.subarray(2, 254), 1);
    // The tallest hill fills 0.8 of the box: a count equal to `tallest` gives a height of 0.2 from
    // the top, half of it 0.6. Larger counts at the ends are cut to the same 0.2.
    return [...histogram].map((count, at) => `${at / 255},${1 - Math.min(1, count / tallest) * 0.8}`).join(' ');
  }, [still]);
  // Replaces the chosen channel and carries the other curves over as they are.
  const withPoints = (next: CurvePoint[]) => ({ ...grade, curves: { ...grade.curves, [channel]: next } });

  return (
    <div className="relative my-2">
      <CurveBox
        label={`${channels[channel].label} curve`}
        domain={tone}
        points={points}
        line={line}
        ink={channels[channel].ink}
        disabled={disabled}
        onShow={(next) => look.show(withPoints(next))}
        onCommit={(next) => void look.commit(withPoints(next))}
        onLeave={look.leave}
      >
        <polygon points={`0,1 ${hills} 1,1`} className="fill-line-strong" />
      </CurveBox>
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
