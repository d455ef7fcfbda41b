import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState, type PointerEvent } from 'react';
import type { MotionPath } from '../studio/animation/motionPath.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** Screen pixels. */
const NODE = 5;
const SHORTEST = 24;

interface Shown {
  path: MotionPath;
  frame: DOMMatrix;
}

/** The way that the chosen thing moves on. Its points can be drawn elsewhere. */
export function MotionPathOverlay({ scale }: { scale: number }) {
  const film = useFilm();
  const selection = useStudio((studio) => (studio.stageOthers.length === 0 ? studio.stageSelection : null));
  const [shown, setShown] = useState<Shown | null>(null);
  const [drawn, setDrawn] = useState<{ index: number; by: Point } | null>(null);

  useEffect(() => {
    let isOpen = true;
    const load = async () => {
      const found = selection && (await film.animation.pathOf(selection));
      if (!isOpen) return;
      setShown(
        found
          ? { path: found.path, frame: new DOMMatrix([found.a, found.b, found.c, found.d, found.e, found.f]) }
          : null,
      );
      setDrawn(null);
    };
    void load();
    const stop = film.player.on('changed', () => void load());
    return () => {
      isOpen = false;
      stop();
    };
  }, [film, selection]);

  if (!shown || !selection) return null;
  const { path, frame } = shown;
  const points = path.nodes.map((node) => {
    const { x, y } = frame.transformPoint(node);
    const by = drawn?.index === node.index ? drawn.by : { x: 0, y: 0 };
    return { index: node.index, x: x * scale + by.x, y: y * scale + by.y };
  });
  const reach = Math.max(...points.map(({ x, y }) => Math.hypot(x - points[0]!.x, y - points[0]!.y)));
  if (reach < SHORTEST) return null;

  function take(press: PointerEvent<SVGRectElement>, node: MotionPath['nodes'][number]) {
    press.stopPropagation();
    if (press.button !== 0) return;
    let by = { x: 0, y: 0 };
    followPointer(press, {
      onMove(moved) {
        by = moved;
        setDrawn({ index: node.index, by });
      },
      onEnd(kept) {
        const at = frame.transformPoint(node);
        const to = frame.inverse().transformPoint({ x: at.x + by.x / scale, y: at.y + by.y / scale });
        if (!kept || Math.hypot(by.x, by.y) < 1) return setDrawn(null);
        void film.animation.movePathPoint(selection!, path.animation, node.index, to).then(({ status }) => {
          if (status !== 'saved') setDrawn(null);
        });
      },
    });
  }

  return (
    <svg data-motion-path className="pointer-events-none absolute inset-0 size-full overflow-visible text-accent">
      <path
        d={lineThrough(points, path.isCurve)}
        fill="none"
        stroke="currentColor"
        strokeWidth={1.5}
        strokeDasharray="5 5"
        opacity={0.85}
      />
      {points.map(({ x, y, index }, at) => (
        <rect
          key={index}
          className="pointer-events-auto cursor-grab touch-none fill-film stroke-current"
          x={x - NODE}
          y={y - NODE}
          width={2 * NODE}
          height={2 * NODE}
          rx={1}
          strokeWidth={1.5}
          transform={`rotate(45 ${x} ${y})`}
          onPointerDown={(press) => take(press, path.nodes[at]!)}
        />
      ))}
    </svg>
  );
}

/** The library bends a path much like this: at each point along the line between its neighbours. */
function lineThrough(points: readonly Point[], isCurve: boolean): string {
  const [first, ...rest] = points;
  const parts = rest.map((end, at) => {
    const start = points[at]!;
    if (!isCurve) return `L${end.x} ${end.y}`;
    const [before, after] = [points[at - 1] ?? start, points[at + 2] ?? end];
    const [leave, reach] = [
      { x: start.x + (end.x - before.x) / 6, y: start.y + (end.y - before.y) / 6 },
      { x: end.x - (after.x - start.x) / 6, y: end.y - (after.y - start.y) / 6 },
    ];
    return `C${leave.x} ${leave.y} ${reach.x} ${reach.y} ${end.x} ${end.y}`;
  });
  return `M${first!.x} ${first!.y}${parts.join('')}`;
}
