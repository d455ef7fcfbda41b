import type { Point } from '@vantora/studio-contracts/units.ts';

const STEPS = 10;

/** A drop on its way, `lift` pixels above the straight line half way. */
export function dropletFrames(from: Point, to: Point, lift: number): Keyframe[] {
  return Array.from({ length: STEPS + 1 }, (_, step) => {
    const way = step / STEPS;
    const x = from.x + (to.x - from.x) * way;
    const y = from.y + (to.y - from.y) * way - lift * 4 * way * (1 - way);
    const turn = Math.atan2(to.y - from.y - lift * 4 * (1 - 2 * way), to.x - from.x);
    const size = 1 - 0.25 * way;
    return {
      transform: `translate(${x.toFixed(1)}px, ${y.toFixed(1)}px) rotate(${turn.toFixed(2)}rad) scale(${(1.25 * size).toFixed(2)}, ${(0.85 * size).toFixed(2)})`,
    };
  });
}

/** In the window's pixels. */
export function inkDroplet(from: Point, to: Point, colour: string): void {
  const drop = document.createElement('i');
  drop.ariaHidden = 'true';
  drop.className = 'pointer-events-none fixed top-0 left-0 z-(--layer-guide-cursor) size-[7px] rounded-full';
  drop.style.background = colour;
  document.body.append(drop);
  const remove = () => drop.remove();
  drop.animate(dropletFrames(from, to, 8), { duration: 300 }).finished.then(remove, remove);
}

/** Drops that fly off in one direction, each a little another way. `speed`: pixels a second. */
export function sprayInk(from: Point, speed: Point, count: number, colour: string): void {
  for (let drop = 0; drop < count; drop += 1) {
    const turn = (drop / (count - 1) - 0.5) * 0.9;
    const way = 0.3 * (0.75 + ((drop * 3) % count) / count / 2);
    const [along, across] = [Math.cos(turn) * way, Math.sin(turn) * way];
    const to = { x: from.x + speed.x * along - speed.y * across, y: from.y + speed.y * along + speed.x * across };
    inkDroplet(from, to, colour);
  }
}
