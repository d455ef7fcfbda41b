/** The JSON of `data-automation`: lanes that change a value over an element's time. */

export interface LanePoint {
  /** Seconds on the element's own clock; on an audio group, on the film's. */
  t: number;
  v: number;
  /**
   * Bends the way to the next point, from -1 to 1: above 0 it leaves slowly, below 0 fast. 0 and no number are a straight
   * line.
   */
  curve?: number;
  /** The part of the way's time, between 0 and 1, at which half of it is done; wins over `curve`. */
  viaX?: number;
}

export interface Lane {
  target: string;
  points: LanePoint[];
}

export interface AutomationFile {
  version: 1;
  lanes: Lane[];
}

export type AutomationTarget =
  | { kind: 'volume' | 'rate' }
  | { kind: 'preset'; preset: string }
  | { kind: 'node'; node: string; parameter: string };

class AutomationFileError extends Error {
  override name = 'AutomationFileError';
}

/** "volume", "rate", "preset:ID" or "node:ID:PARAMETER". */
export function readAutomationTarget(text: string): AutomationTarget | null {
  if (text === 'volume' || text === 'rate') return { kind: text };
  const [, preset] = /^preset:(.+)$/.exec(text) ?? [];
  if (preset !== undefined) return { kind: 'preset', preset };
  const [, node, parameter] = /^node:(.+):([^:]+)$/.exec(text) ?? [];
  return node === undefined || parameter === undefined ? null : { kind: 'node', node, parameter };
}

export function nodeParameterTarget(node: string, parameter: string): string {
  return `node:${node}:${parameter}`;
}

export function parseAutomationFile(text: string): AutomationFile {
  let file: unknown;
  try {
    file = JSON.parse(text);
  } catch (failure) {
    throw new AutomationFileError(`Automation is not valid JSON: ${(failure as Error).message}`);
  }
  if (!isRecord(file)) throw new AutomationFileError('Automation must be a JSON object.');
  if (file.version !== 1) throw new AutomationFileError(`Unsupported automation version: ${String(file.version)}`);
  if (!Array.isArray(file.lanes)) throw new AutomationFileError('Automation is missing a `lanes` array.');
  return { version: 1, lanes: file.lanes.map(readLane) };
}

/** Lanes that cannot be read leave the clip as it is; the linter tells of them. */
export function readLanes(text: string | null | undefined): Lane[] {
  try {
    return text ? parseAutomationFile(text).lanes : [];
  } catch {
    return [];
  }
}

/** The attribute with a lane's points in place of the old ones; none when no lane has any. */
export function withLane(
  automation: string | null | undefined,
  target: string,
  points: readonly LanePoint[],
): string | null {
  const others = readLanes(automation).filter((lane) => lane.target !== target);
  const lanes = points.length > 0 ? [...others, { target, points }] : others;
  return lanes.length > 0 ? JSON.stringify({ version: 1, lanes }) : null;
}

function readLane(lane: unknown, index: number): Lane {
  if (!isRecord(lane)) throw new AutomationFileError(`Lane ${index} is not an object.`);
  const { target, points } = lane;
  if (typeof target !== 'string' || !readAutomationTarget(target)) {
    throw new AutomationFileError(`Lane ${index} has an unreadable target: ${String(target)}`);
  }
  if (!Array.isArray(points)) throw new AutomationFileError(`Lane ${index} is missing a \`points\` array.`);
  return { target, points: points.flatMap(readPoint).toSorted((a, b) => a.t - b.t) };
}

function readPoint(point: unknown): LanePoint[] {
  if (!isRecord(point) || !isFinite(point.t) || !isFinite(point.v)) return [];
  const read: LanePoint = { t: Math.max(0, point.t), v: point.v };
  if (isFinite(point.curve) && point.curve !== 0) read.curve = Math.min(1, Math.max(-1, point.curve));
  if (isFinite(point.viaX) && point.viaX > 0 && point.viaX < 1) read.viaX = point.viaX;
  return [read];
}

const isFinite = (value: unknown): value is number => Number.isFinite(value);

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function isCurved({ curve = 0, viaX }: LanePoint): boolean {
  return curve !== 0 || viaX !== undefined;
}

/** The lane's value at a time; the first and the last point hold on to both sides. Null for a lane without points. */
export function laneValueAt(
  { points }: Pick<Lane, 'points'>,
  time: number,
  scale: 'linear' | 'log' = 'linear',
): number | null {
  const next = points.findIndex((point) => point.t > time);
  const before = points[next === -1 ? points.length - 1 : next - 1];
  const after = next === -1 ? undefined : points[next];
  if (!before || !after) return before?.v ?? after?.v ?? null;
  const part = bend((time - before.t) / (after.t - before.t), before);
  return scale === 'log' && before.v > 0 && after.v > 0
    ? before.v * (after.v / before.v) ** part
    : before.v + (after.v - before.v) * part;
}

function bend(part: number, { curve = 0, viaX }: LanePoint): number {
  return part ** (viaX === undefined ? 4 ** curve : Math.log(0.5) / Math.log(viaX));
}
