/** A grade as the text of its attribute. */
import { VNA_COLOR_GRADING_PRESETS } from './gradingPresets.data.ts';
import { normalizeVnaColorGrading, readGrade, type ColorGrading } from './normalizeGrading.ts';

/** Only what differs from its preset, or from no grade at all. */
export function serializeVnaColorGrading(grade: ColorGrading): string {
  const { preset } = grade;
  const known = preset !== null && Object.hasOwn(VNA_COLOR_GRADING_PRESETS, preset) ? { preset } : {};
  return JSON.stringify({ ...(differenceOf(grade, normalizeVnaColorGrading(known)) as object), ...known });
}

/**
 * A written grade after a hand has changed what is seen of it from `before` to `after`. What the hand did not touch stays
 * as it was written: variables, and addresses that are told from its own file.
 */
export function changeVnaColorGrading(text: string, before: ColorGrading, after: ColorGrading): string {
  // What is changed is also on.
  const { enabled: _, ...written } = (variableNamedBy(text) === undefined && readGrade(text)) || {};
  return serializeVnaColorGrading(changed(written, before, after) as ColorGrading);
}

function changed(written: unknown, before: unknown, after: unknown): unknown {
  const isNamed = variableNamedBy(written) !== undefined;
  if (!isNamed && isRecord(written) && isRecord(before) && isRecord(after))
    return Object.fromEntries(
      Object.entries(after).map(([key, part]) => [key, changed(written[key], before[key], part)]),
    );
  if (Array.isArray(written) && Array.isArray(before) && Array.isArray(after))
    return after.map((part, at) => changed(written[at], before[at], part));
  return written !== undefined && JSON.stringify(before) === JSON.stringify(after) ? written : after;
}

/** Whether the person has set anything, though it may change no pixel. */
export function hasVnaColorGradingAuthoredValues(grade: ColorGrading | null): boolean {
  return grade !== null && serializeVnaColorGrading(grade) !== '{}';
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

function differenceOf(value: unknown, usual: unknown): unknown {
  if (JSON.stringify(value) === JSON.stringify(usual)) return undefined;
  if (!isRecord(value) || !isRecord(usual)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, differenceOf(part, usual[key])]));
}

/** `$accent`, `${accent}`, `var(--accent)` and `{"var": "accent"}` name a variable of the composition. */
export function variableNamedBy(value: unknown): string | undefined {
  if (isRecord(value)) return typeof value.var === 'string' && Object.keys(value).length === 1 ? value.var : undefined;
  if (typeof value !== 'string') return undefined;
  return /^(?:\$([\w-]+)|\$\{([\w-]+)\}|var\(--([\w-]+)\))$/.exec(value.trim())?.slice(1).find(Boolean);
}

/** A variable may stand for one value, a section or the whole grade; `valueOf` answers its text. */
export function resolveVnaColorGradingVariables(text: string, valueOf: (name: string) => string): string {
  const whole = variableNamedBy(text);
  if (whole !== undefined) return valueOf(whole);
  const read = (written: string): unknown => {
    try {
      return JSON.parse(written);
    } catch {
      return written;
    }
  };
  try {
    const filled: unknown = JSON.parse(text, (_key, value: unknown) => {
      const name = variableNamedBy(value);
      return name === undefined ? value : read(valueOf(name));
    });
    return typeof filled === 'string' ? filled : JSON.stringify(filled);
  } catch {
    return text;
  }
}
