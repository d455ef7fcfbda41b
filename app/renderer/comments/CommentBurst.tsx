/*
 * Plays one burst around a point given in pixels of the positioned parent. No timer or state
 * drives it: the `starting:` styles are where the transitions begin as the elements are inserted,
 * and all end at opacity 0. Only a fresh mount plays it again.
 */
import type { Point } from '@vantora/studio-contracts/units.ts';

/** Degrees. */
const RAYS = [0, 60, 120, 180, 240, 300];

/** Something has landed here: a ring with rays, once. */
export function CommentBurst({ x, y }: Point) {
  return (
    <div
      aria-hidden
      data-comment-burst
      className="pointer-events-none absolute size-0 motion-reduce:hidden"
      style={{ left: x, top: y }}
    >
      <i className="absolute size-9 -translate-1/2 rounded-full border-2 border-accent opacity-0 transition-[opacity,scale] duration-340 starting:scale-40 starting:opacity-100" />
      {RAYS.map((ray) => (
        <i key={ray} className="absolute" style={{ rotate: `${ray}deg` }}>
          <i className="absolute -top-9 -left-[1.5px] h-3 w-[3px] rounded-full bg-accent opacity-0 outline outline-black/40 transition-[opacity,translate] duration-320 starting:translate-y-4 starting:opacity-100" />
        </i>
      ))}
    </div>
  );
}
