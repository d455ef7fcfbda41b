/*
 * Edits what happens to each hue, with one curve each for hue, saturation and brightness. The
 * segmented control picks the curve, `CurveBox` edits its points, and the result goes to `look` as
 * a copy of the grade with that one list replaced. Inputs are degrees, and the output range
 * depends on the chosen curve.
 */
import { hueCurveLut } from '@vantora/core/grading/curveTables.ts';
import { HUE_CURVE_RANGES, type HueCurveKey } from '@vantora/core/grading/gradingKeys.data.ts';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { useMemo, useState } from 'react';
import { trackPanelControl } from '../trackPanelControl.ts';
import { CurveBox } from './CurveBox.tsx';
import type { CurvePoint } from './curvePoints.ts';
import type { Grade } from './useGrade.ts';

const curves: Record<HueCurveKey, string> = {
  hueVsHue: 'Hue',
  hueVsSaturation: 'Saturation',
  hueVsLuma: 'Brightness',
};
/**
 * Zero along the whole line means no change. It is shared, so the line of an empty curve stays the
 * same array between renders.
 */
const flat = Array.from({ length: 64 }, () => 0);

/** What becomes of each colour of the rainbow. Both ends of the line are the same red. */
export function HueCurves({ look, disabled }: { look: Grade; disabled: boolean }) {
  const [key, setKey] = useState<HueCurveKey>('hueVsSaturation');
  const { grade } = look;
  const points = grade.hueCurves[key];
  const { min, max } = HUE_CURVE_RANGES[key];
  const line = useMemo(() => {
    // A curve without points is drawn flat and does not reach the table function.
    if (points.length === 0) return flat;
    const table = [...hueCurveLut(points, min, max, 64)];
    // Repeats the first output at the end to close the circle. The box spreads the entries evenly
    // from edge to edge, so without it the last sample would be drawn at 360 degrees and the two
    // ends could differ.
    return [...table, table[0]!];
  }, [points, min, max]);
  const withPoints = (next: CurvePoint[]) => ({ ...grade, hueCurves: { ...grade.hueCurves, [key]: next } });
  return (
    <div className="my-2">
      <Segmented
        label="What changes by colour"
        className="mb-1.5 h-[26px]"
        value={key}
        options={(Object.keys(curves) as HueCurveKey[]).map((value) => ({ value, label: curves[value] }))}
        onChange={(chosen) => {
          trackPanelControl('segmented', 'hue curve');
          setKey(chosen);
        }}
      />
      <CurveBox
        label={`${curves[key]} by colour`}
        domain={{ kind: 'hue', min, max }}
        points={points}
        line={line}
        ink="var(--ink)"
        disabled={disabled}
        onShow={(next) => look.show(withPoints(next))}
        onCommit={(next) => void look.commit(withPoints(next))}
        onLeave={look.leave}
      />
      <i className="mt-1 block h-1 rounded-full bg-[linear-gradient(90deg_in_hsl_longer_hue,hsl(0_55%_55%),hsl(360_55%_55%))]" />
    </div>
  );
}
