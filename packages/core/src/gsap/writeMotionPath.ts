/** Changes of the path that a tween moves along. Waypoints are the x and y of its keyframes. */
import { findEntry, patchTween, removeEntries, setEntries } from './scriptPatch.ts';
import { RAW_PREFIX, type ArcPath, type ArcSegment, type GsapAnimation, type Point } from './types.ts';
import { motionPathText } from './writtenForms.ts';

/** Lets a tween with keyframed x and y run on a curve through them. */
export function setMotionPath(
  script: string,
  id: string,
  arc: { segments?: Partial<ArcSegment>[]; autoRotate?: ArcPath['autoRotate'] },
): string {
  return patchTween(script, id, (patch, { call, animation }) => {
    const waypoints = waypointsOf(animation);
    const keyframes = findEntry(call.varsArg, 'keyframes');
    if (waypoints.length < 2 || call.varsArg.type !== 'ObjectExpression') return false;

    const given = arc.segments?.length === waypoints.length - 1 ? arc.segments : undefined;
    const segments = given ?? waypoints.slice(1).map(() => ({ curviness: 1 }));
    const autoRotate = arc.autoRotate ?? animation.arcPath?.autoRotate ?? false;
    const path = RAW_PREFIX + motionPathText({ waypoints, segments, autoRotate });
    const written = findEntry(call.varsArg, 'motionPath');
    if (written || !keyframes) return setEntries(patch, call.varsArg, { motionPath: path });

    // The rest of what the keyframes hold goes on beside the path.
    const others = animation.keyframes!.keyframes.some(({ properties }) =>
      Object.keys(properties).some((name) => name !== 'x' && name !== 'y'),
    );
    removeEntries(patch, call.varsArg, (key) => key === 'x' || key === 'y');
    if (!others) patch.text.overwrite(keyframes.start, keyframes.end, `motionPath: ${path.slice(RAW_PREFIX.length)}`);
    else {
      patch.text.appendRight(keyframes.start, `motionPath: ${path.slice(RAW_PREFIX.length)}, `);
      if (keyframes.value.type !== 'ObjectExpression') return false;
      for (const frame of keyframes.value.properties) {
        if (frame.type === 'Property') removeEntries(patch, frame.value, (key) => key === 'x' || key === 'y');
      }
    }
    return true;
  });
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

/** Both ends stay. */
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
    patch.text.overwrite(path.value.start, path.value.end, motionPathText({ ...arc, autoRotate: autoRotate ?? false }));
    return true;
  });
}

function waypointsOf({ keyframes }: GsapAnimation): Point[] {
  return (keyframes?.keyframes ?? []).flatMap(({ properties: { x, y } }) =>
    typeof x === 'number' && typeof y === 'number' ? [{ x, y }] : [],
  );
}
