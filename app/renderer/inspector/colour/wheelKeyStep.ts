import { WHEEL_RANGES } from '@vantora/core/grading/gradingKeys.data.ts';
import type { ColorGrading } from '@vantora/core/grading/normalizeGrading.ts';

type Wheel = ColorGrading['wheels']['shadows'];

/** A wheel after a key: sideways turns its colour, up and down change how much there is of it. Nothing for other keys. */
export function wheelKeyStep({ hue, amount }: Wheel, key: string, shiftKey: boolean): Wheel | undefined {
  const { min, max } = WHEEL_RANGES.amount;
  const turned = (by: number) => ({ hue: (hue + by + 360) % 360, amount });
  const grown = (to: number) => ({ hue, amount: Math.min(max, Math.max(min, Math.round(to * 100) / 100)) });
  const [degrees, part] = shiftKey ? [10, 0.1] : [1, 0.01];
  if (key === 'ArrowLeft') return turned(-degrees);
  if (key === 'ArrowRight') return turned(degrees);
  if (key === 'ArrowDown') return grown(amount - part);
  if (key === 'ArrowUp') return grown(amount + part);
  if (key === 'Home') return grown(min);
  return key === 'End' ? grown(max) : undefined;
}
