/*
 * Shows the motion path of a single chosen layer as a dashed line with a diamond at each node, and
 * lets a node be dragged. The path is loaded for the selection, and again whenever the player
 * reports a change or a seek. Points go from the path's own space through `frame` to film pixels
 * and then through `scale` to the screen; a drag goes the same way back before it is saved. During
 * a drag only `drawn` changes, and the loaded path stays as it was.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState, type PointerEvent } from 'react';
import type { MotionPath, PathNode } from '../studio/animation/motionPath.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** Screen pixels. */
const NODE = 6;
/**
 * Screen pixels. A path whose points all lie nearer to its first point than this is not drawn.
 */
const SHORTEST = 24;

const SHEET = {
  'data-motion-path': '',
  className: 'pointer-events-none absolute inset-0 size-full overflow-visible fill-none stroke-current text-accent',
  strokeWidth: 1.5,
  strokeLinecap: 'round',
  strokeLinejoin: 'round',
} as const;

/**
 * The path together with the matrix that takes its points to film pixels. They are set as one, so
 * a path is not drawn with the matrix of another load.
 */
interface Shown {
  path: MotionPath;
  frame: DOMMatrix;
}

/** The way that the chosen thing moves on. It can be drawn elsewhere, whole or point by point. */
export function MotionPathOverlay({ scale }: { scale: number }) {
  const film = useFilm();
  // With several things chosen this is null, and the load below then clears the path.
  const selection = useStudio((studio) => (studio.stageOthers.length === 0 ? studio.stageSelection : null));
  const [shown, setShown] = useState<Shown | null>(null);
  const [drawn, setDrawn] = useState<{ index: number; by: Point } | null>(null);

  useEffect(() => {
    let isOpen = true;
    const load = async () => {
      const found = selection && (await film.animation.pathOf(selection));
      // The selection may have changed while the path was being fetched; the cleanup has then
      // closed this effect and its answer is dropped.
      if (!isOpen) return;
      setShown(found && { path: found.path, frame: DOMMatrix.fromMatrix(found.frame) });
      setDrawn(null);
    };
    void load();
    const stops = (['changed', 'seeked'] as const).map((name) => film.player.on(name, () => void load()));
    return () => {
      isOpen = false;
      for (const stop of stops) stop();
    };
  }, [film, selection]);

  if (!shown || !selection) return null;
  const { path, frame } = shown;
  // From path space to screen pixels. At a scale of 0.5, a point that `frame` puts at 200, 100 is
  // drawn at 100, 50.
  const onScreen = (point: Point): Point => {
    const { x, y } = frame.transformPoint(point);
    return { x: x * scale, y: y * scale };
  };
  const start = path.start && onScreen(path.start);
  const nodes = path.nodes.map((node) => ({ node, ...onScreen(node) }));
  // Where a node is drawn: the one under the hand is shifted by the drag, which is already in
  // screen pixels and so is not scaled again.
  const landing = ({ node, x, y }: (typeof nodes)[number]) =>
    drawn?.index === node.index ? { x: x + drawn.by.x, y: y + drawn.by.y } : { x, y };
  // The dragged node, at its loaded place. It is run through `landing` when drawn, so the dashed
  // diamond follows the hand.
  const ghost = nodes.find(({ node }) => node.index === drawn?.index);
  const points = [...(start ? [start] : []), ...nodes.map(landing)];
  // A path with neither start nor nodes gives -Infinity here and returns as well, so `lineThrough`
  // gets at least one point.
  const reach = Math.max(...points.map(({ x, y }) => Math.hypot(x - points[0]!.x, y - points[0]!.y)));
  if (reach < SHORTEST) return null;

  function take(press: PointerEvent<SVGRectElement>, node: PathNode) {
    // Without keyframes all of the path goes along, which the stage beneath sees to.
    if (!useStudio.getState().autoKeyframeEnabled && !path.isCurve) return;
    // Comes after the return above, which must let the press through to the stage. From here on
    // the press belongs to the node, and with another button than the first it starts no drag.
    press.stopPropagation();
    if (press.button !== 0) return;
    let by = { x: 0, y: 0 };
    followPointer(press, {
      onMove(moved) {
        by = moved;
        setDrawn({ index: node.index, by });
      },
      onEnd(kept) {
        // The drag is in screen pixels, so it is divided by `scale` and added in film pixels, then
        // taken back into path space. At a scale of 0.5, 60 pixels on the screen are 120 on the
        // film.
        const at = frame.transformPoint(node);
        const to = frame.inverse().transformPoint({ x: at.x + by.x / scale, y: at.y + by.y / scale });
        // A drag that was given up, or moved less than one screen pixel, saves nothing and the
        // node goes back.
        if (!kept || Math.hypot(by.x, by.y) < 1) return setDrawn(null);
        void film.animation.movePathNode(selection!, path.animationId, node, to).then(({ status }) => {
          // After a save the node stays where it was dropped until the next load clears `drawn`;
          // clearing it at once would show the old place in between.
          if (status !== 'saved') setDrawn(null);
        });
      },
    });
  }

  const line = lineThrough(points, path.isCurve);
  return (
    <>
      <svg {...SHEET}>
        <path d={line} strokeDasharray="5 5" opacity={0.85} />
        <path
          d={line}
          className="cursor-move touch-none stroke-transparent [pointer-events:stroke]"
          strokeWidth={2 * NODE}
        />
        {start && <circle data-motion-path-start cx={start.x} cy={start.y} r={0.6 * NODE} />}
      </svg>
      {/* The line lies beneath the grips of the layer's box, its points above them. */}
      <svg {...SHEET} style={{ zIndex: 1 }}>
        {nodes.map(({ node, ...point }) => (
          <rect
            key={node.index}
            {...diamondAt(point)}
            className="pointer-events-auto cursor-grab touch-none fill-film"
            onPointerDown={(press) => take(press, node)}
          />
        ))}
        {ghost && <rect {...diamondAt(landing(ghost))} strokeDasharray="2 2" />}
      </svg>
    </>
  );
}

/**
 * A square of side √2 · 6, about 8.5, turned by 45 degrees: its corners lie 6 pixels, one `NODE`,
 * from the point.
 */
function diamondAt({ x, y }: Point) {
  const side = Math.SQRT2 * NODE;
  return {
    x: x - side / 2,
    y: y - side / 2,
    width: side,
    height: side,
    rx: 0.24 * NODE,
    transform: `rotate(45 ${x} ${y})`,
  };
}

/** The library bends a path much like this: at each point along the line between its neighbours. */
function lineThrough(points: readonly Point[], isCurve: boolean): string {
  const [first, ...rest] = points;
  const parts = rest.map((end, at) => {
    const start = points[at]!;
    if (!isCurve) return `L${end.x} ${end.y}`;
    // The first and last stretch lack a neighbour, so their own end stands in for it. For 0,0 then
    // 60,0 then 60,60 the first stretch gets the control points 10,0 and 50,-10.
    const [before, after] = [points[at - 1] ?? start, points[at + 2] ?? end];
    const [leave, reach] = [
      { x: start.x + (end.x - before.x) / 6, y: start.y + (end.y - before.y) / 6 },
      { x: end.x - (after.x - start.x) / 6, y: end.y - (after.y - start.y) / 6 },
    ];
    return `C${leave.x} ${leave.y} ${reach.x} ${reach.y} ${end.x} ${end.y}`;
  });
  return `M${first!.x} ${first!.y}${parts.join('')}`;
}
