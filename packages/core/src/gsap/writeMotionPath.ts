/** Changes of the path that a tween moves along. Waypoints are the x and y of its keyframes. */
import type { AnyNode } from 'acorn';
import { arrayKeyframesToPercentages } from './editFrames.ts';
import { keyOf } from './evaluate.ts';
import { findEntry, patchTween, removeEntries, type ScriptPatch } from './scriptPatch.ts';
import type { ArcPath, ArcSegment, GsapAnimation, Point } from './types.ts';
import { motionPathText, type ArcInput } from './writtenForms.ts';

/** Lets a tween with keyframed x and y run on a curve through them. */
export function setMotionPath(
  script: string,
  id: string,
  arc: { segments?: Partial<ArcSegment>[]; autoRotate?: ArcPath['autoRotate'] },
): string {
  // The seconds that stand in a list are the tween's, and its x and y have to go one by one.
  const prepared = arrayKeyframesToPercentages(script, id);
  const written = patchTween(prepared, id, (patch, { call, animation }) => {
    const waypoints = waypointsOf(animation);
    const keyframes = findEntry(call.varsArg, 'keyframes');
    if (waypoints.length < 2 || call.varsArg.type !== 'ObjectExpression') return false;

    const given = arc.segments?.length === waypoints.length - 1 ? arc.segments : undefined;
    const segments = given ?? waypoints.slice(1).map(() => ({ curviness: 1 }));
    const autoRotate = arc.autoRotate ?? animation.arcPath?.autoRotate ?? false;
    const path = motionPathText({ waypoints, segments, autoRotate });
    const written = findEntry(call.varsArg, 'motionPath');
    if (written) return writePath(patch, written.value, animation, { waypoints, segments, autoRotate });
    if (!keyframes) return false;

    // The rest of what the keyframes hold goes on beside the path.
    const others = animation.keyframes!.keyframes.some(({ properties }) =>
      Object.keys(properties).some((name) => name !== 'x' && name !== 'y'),
    );
    removeEntries(patch, call.varsArg, (key) => key === 'x' || key === 'y');
    if (!others) patch.text.overwrite(keyframes.start, keyframes.end, `motionPath: ${path}`);
    else {
      patch.text.appendRight(keyframes.start, `motionPath: ${path}, `);
      if (keyframes.value.type !== 'ObjectExpression') return false;
      for (const frame of keyframes.value.properties) {
        if (frame.type === 'Property') removeEntries(patch, frame.value, (key) => key === 'x' || key === 'y');
      }
    }
    return true;
  });
  return written === prepared ? script : written;
}

export function removeMotionPath(script: string, id: string): string {
  return patchTween(script, id, (patch, { call, animation }) => {
    const path = findEntry(call.varsArg, 'motionPath');
    const end = waypointsOf(animation).at(-1);
    if (!path) return false;
    // The element still arrives where the path led.
    if (end) patch.text.overwrite(path.start, path.end, `x: ${end.x}, y: ${end.y}`);
    else removeEntries(patch, call.varsArg, (key) => key === 'motionPath');
    return true;
  });
}

export function updateArcSegment(script: string, id: string, index: number, change: Partial<ArcSegment>): string {
  return editArc(script, id, ({ waypoints, segments }) => {
    if (!segments[index]) return null;
    return { waypoints, segments: segments.with(index, { ...segments[index], ...change }) };
  });
}

export function moveArcWaypoint(script: string, id: string, index: number, point: Point): string {
  return editArc(script, id, ({ waypoints, segments }) =>
    waypoints[index] ? { waypoints: waypoints.with(index, point), segments } : null,
  );
}

export function insertArcWaypoint(script: string, id: string, index: number, point: Point): string {
  return editArc(script, id, ({ waypoints, segments }) => {
    // Control points belong to the whole stretch that would be cut in two.
    if (index < 1 || index >= waypoints.length || segments.some((segment) => segment.cp1)) return null;
    const { curviness } = segments[index - 1] ?? { curviness: 1 };
    return {
      waypoints: waypoints.toSpliced(index, 0, point),
      segments: segments.toSpliced(index - 1, 0, { curviness }),
    };
  });
}

/** Takes out a point on the way; the first and the last one cannot be removed. */
export function removeArcWaypoint(script: string, id: string, index: number): string {
  return editArc(script, id, ({ waypoints, segments }) => {
    if (index < 1 || index >= waypoints.length - 1 || segments.some((segment) => segment.cp1)) return null;
    return { waypoints: waypoints.toSpliced(index, 1), segments: segments.toSpliced(index, 1) };
  });
}

interface Arc {
  waypoints: Point[];
  segments: ArcSegment[];
}

function editArc(script: string, id: string, edit: (arc: Arc) => Arc | null): string {
  return patchTween(script, id, (patch, { call, animation }) => {
    const path = findEntry(call.varsArg, 'motionPath');
    const waypoints = waypointsOf(animation);
    const { segments, autoRotate } = animation.arcPath ?? {};
    const arc = path && segments && waypoints.length > 1 ? edit({ waypoints, segments }) : null;
    if (!arc || !path) return false;
    return writePath(patch, path.value, animation, { ...arc, autoRotate });
  });
}

const PATH_KEYS = ['path', 'type', 'curviness', 'autoRotate'];

/** Its other settings, such as `align`, stay. A path with a point that could not be read is not written anew. */
function writePath({ text, script }: ScriptPatch, node: AnyNode, was: GsapAnimation, arc: ArcInput): boolean {
  const points = findEntry(node, 'path')?.value ?? node;
  const read = (was.arcPath?.segments ?? []).reduce((count, { cp1 }) => count + (cp1 ? 3 : 1), 1);
  if (points.type !== 'ArrayExpression' || points.elements.length !== read) return false;
  const others = (node.type === 'ObjectExpression' ? node.properties : [])
    .filter((entry) => entry.type !== 'Property' || !PATH_KEYS.includes(keyOf(entry) ?? ''))
    .map(({ start, end }) => `, ${script.slice(start, end)}`);
  text.overwrite(
    node.start,
    node.end,
    motionPathText(arc).replace(/ }$/, () => `${others.join('')} }`),
  );
  return true;
}

function waypointsOf({ keyframes }: GsapAnimation): Point[] {
  return (keyframes?.keyframes ?? []).flatMap(({ properties: { x, y } }) =>
    typeof x === 'number' && typeof y === 'number' ? [{ x, y }] : [],
  );
}
