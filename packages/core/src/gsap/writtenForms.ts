/** How values, keyframes and tweens are written into a script. No text given from outside can end its literal. */
import {
  RAW_PREFIX,
  type ArcPath,
  type ArcSegment,
  type GsapKeyframe,
  type Point,
  type TweenMethod,
  type TweenSpec,
  type TweenValue,
} from './types.ts';

export type WrittenValue = TweenValue | boolean;

const METHODS: ReadonlySet<string> = new Set<TweenMethod>(['to', 'from', 'fromTo', 'set']);

export function textLiteral(text: string): string {
  // Both replacements put a backslash before a character that needs none, so JavaScript reads the
  // same text while an HTML parser meets neither a closing tag nor a comment opening. `</b>` is
  // written `<\/b>`.
  return JSON.stringify(text)
    .replaceAll('</', String.raw`<\/`)
    .replaceAll('<!--', String.raw`<\!--`);
}

export function valueText(value: WrittenValue): string {
  if (typeof value !== 'string') return String(value);
  // A string that starts with `RAW_PREFIX` is written as an expression: the prefix goes, and the
  // rest gets neither quotes nor escapes.
  return value.startsWith(RAW_PREFIX) ? value.slice(RAW_PREFIX.length) : textLiteral(value);
}

export function keyText(key: string): string {
  return /^[A-Za-z_$][\w$]*$/.test(key) ? key : textLiteral(key);
}

export function percentageKey(percentage: number): string {
  // Rounds to three decimals, so 33.33333 gives "33.333%". Keyframes that round alike share a key,
  // and the later one wins when the script runs.
  return `"${Math.round(percentage * 1000) / 1000}%"`;
}

export function recordText(values: Record<string, WrittenValue>): string {
  const entries = Object.entries(values).map(([key, value]) => `${keyText(key)}: ${valueText(value)}`);
  return `{ ${entries.join(', ')} }`;
}

export function keyframesText(keyframes: GsapKeyframe[], easeEach?: string): string {
  const entries = keyframes.map(({ percentage, properties, ease }) => {
    return `${percentageKey(percentage)}: ${recordText(ease === undefined ? properties : { ...properties, ease })}`;
  });
  if (easeEach !== undefined) entries.push(`easeEach: ${textLiteral(easeEach)}`);
  return `{ ${entries.join(', ')} }`;
}

/** `setAtOnce` lets a set on the timeline show before its time has come. */
export function tweenStatementText(timeline: string, spec: TweenSpec, setAtOnce = true): string {
  const { method, properties = {}, duration, ease, extras = {}, position = 0 } = spec;
  // The method is written as bare code, so it is checked at run time too, where the type no longer
  // holds.
  if (!METHODS.has(method)) throw new TypeError(`"${method}" is no tween`);
  const values: Record<string, WrittenValue> = { ...properties };
  if (method !== 'set' && duration !== undefined) values.duration = duration;
  if (ease) values.ease = ease;
  const global = method === 'set' && spec.global === true;
  // A value in the properties or the extras wins here, even `false`, because only the key's
  // presence is asked for.
  if (method === 'set' && !global && setAtOnce && !('immediateRender' in values) && !('immediateRender' in extras)) {
    values.immediateRender = true;
  }
  const target = textLiteral(spec.targetSelector);
  // Extras only fill gaps: with a `duration` of 1 in the spec and 2 in the extras, 1 is written.
  for (const [key, value] of Object.entries(extras)) values[key] ??= value;
  const record = recordText(values);
  if (global) return `gsap.set(${target}, ${record});`;
  const from = method === 'fromTo' ? `${recordText(spec.fromProperties ?? {})}, ` : '';
  return `${timeline}.${method}(${target}, ${from}${record}, ${valueText(position)});`;
}

export interface ArcInput {
  waypoints: Point[];
  segments: (Partial<ArcSegment> | undefined)[];
  autoRotate?: ArcPath['autoRotate'];
}

export function motionPathText({ waypoints, segments, autoRotate = false }: ArcInput): string {
  const curviness = segments.map((segment) => segment?.curviness ?? 1);
  // One path can state just one `curviness`. Segments of 2 and 2 keep the simple form; 1 and 2
  // differ, so control points must carry the bend.
  const cubic =
    waypoints.length > 1 &&
    (segments.some((segment) => segment?.cp1 && segment.cp2) || curviness.some((value) => value !== curviness[0]));
  const points = cubic ? cubicPoints(waypoints, segments) : waypoints;
  const path = points.map(({ x, y }) => `{x: ${x}, y: ${y}}`).join(', ');
  const form = cubic ? ', type: "cubic"' : (curviness[0] ?? 1) === 1 ? '' : `, curviness: ${curviness[0]}`;
  const rotation = autoRotate === false ? '' : `, autoRotate: ${autoRotate}`;
  return `{ path: [${path}]${form}${rotation} }`;
}

function cubicPoints(waypoints: Point[], segments: ArcInput['segments']): Point[] {
  // The first waypoint stands alone and each later one adds two control points before itself, so n
  // waypoints give 3n - 2 points, as a cubic path needs.
  return waypoints.flatMap((end, index) => {
    const start = waypoints[index - 1];
    if (!start) return [end];
    const { cp1, cp2, curviness = 1 } = segments[index - 1] ?? {};
    if (cp1 && cp2) return [cp1, cp2, end];
    const [dx, dy] = [end.x - start.x, end.y - start.y];
    // From (0, 0) to (100, 0) with curviness 1 the rise is 25, and the control points are (33,
    // -25) and (66, -25). A vertical segment has no rise and stays straight.
    const rise = curviness * Math.abs(dx) * 0.25;
    return [
      { x: start.x + 0.33 * dx, y: start.y + 0.33 * dy - rise },
      { x: start.x + 0.66 * dx, y: start.y + 0.66 * dy - rise },
      end,
    ];
  });
}
