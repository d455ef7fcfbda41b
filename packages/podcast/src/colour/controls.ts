import { type GradeControls, gradeControls } from '@vantora/studio-contracts/podcast/grade.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

export type AllControls = Required<GradeControls>;

/** All ten controls of what a page or an agent has given; what is missing is 0. */
export function readControls(value: unknown): AllControls {
  const given = typeof value === 'object' && value !== null && !Array.isArray(value) ? value : {};
  const controls = Object.fromEntries(gradeControls.map((key) => [key, 0])) as AllControls;
  for (const [key, amount] of Object.entries(given) as [keyof AllControls, unknown][]) {
    if (!gradeControls.includes(key)) {
      throw new Refusal(`${key} is not a grade control; the controls are ${gradeControls.join(', ')}.`);
    }
    if (typeof amount !== 'number' || !Number.isFinite(amount) || Math.abs(amount) > 1) {
      throw new Refusal(`${key} must be a number from -1 to 1, not ${JSON.stringify(amount) ?? String(amount)}.`);
    }
    controls[key] = amount;
  }
  return controls;
}

export const isNeutral = (controls: GradeControls | undefined): boolean =>
  gradeControls.every((key) => !controls?.[key]);

/** Only what does something, for records and pages. */
export const setControls = (controls: GradeControls): GradeControls =>
  Object.fromEntries(gradeControls.flatMap((key) => (controls[key] ? [[key, controls[key]]] : [])));

/** Both together, as far as a control goes. */
export const addedControls = (one: GradeControls, other: GradeControls): GradeControls =>
  setControls(
    Object.fromEntries(
      gradeControls.map((key) => [key, Math.min(1, Math.max(-1, (one[key] ?? 0) + (other[key] ?? 0)))]),
    ),
  );
