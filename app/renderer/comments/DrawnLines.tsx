import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';

const pathOf = (stroke: Points): string =>
  stroke.length === 1
    ? `M${stroke[0]!.join(' ')}h0.01`
    : `M${stroke.map(([x, y]) => `${Math.round(x * 10) / 10} ${Math.round(y * 10) / 10}`).join('L')}`;

/** Lines over the picture, in the film's own pixels: bright between two dark hairlines, to be seen on anything. */
export function DrawnLines({ film, strokes, quiet }: { film: Size; strokes: readonly Points[]; quiet?: boolean }) {
  const d = strokes.map(pathOf).join('');
  return (
    <svg
      aria-hidden
      data-comment-strokes
      viewBox={`0 0 ${film.width} ${film.height}`}
      preserveAspectRatio="none"
      className={`pointer-events-none absolute inset-0 size-full overflow-visible fill-none transition-opacity duration-150 [&_path]:[stroke-linecap:round] [&_path]:[stroke-linejoin:round] [&_path]:[vector-effect:non-scaling-stroke] ${quiet ? 'opacity-60' : ''}`}
    >
      <path d={d} className="stroke-black/45 stroke-[3.5px]" />
      <path d={d} className="stroke-accent stroke-[1.5px]" />
    </svg>
  );
}
