import type { Size } from '@vantora/studio-contracts/units.ts';
import { inkPieces, inks, tips, type PenStroke } from '../composer/comments/penStroke.ts';

interface DrawnLinesProps {
  film: Size;
  strokes: readonly PenStroke[];
  /** Said before, and no agent is on it. */
  quiet?: boolean;
  leaving?: boolean | undefined;
}

/** Lines over the picture, in the film's own pixels: bright between two dark hairlines, to be seen on anything. */
export function DrawnLines({ film, strokes, quiet, leaving }: DrawnLinesProps) {
  const pieces = strokes.flatMap((stroke) =>
    inkPieces(stroke).map(({ d, width }) => ({
      d,
      stroke: inks[stroke.ink ?? 'green'],
      strokeWidth: width * tips[stroke.tip ?? 'medium'],
    })),
  );
  return (
    <svg
      aria-hidden
      data-comment-strokes
      data-leaving={leaving}
      viewBox={`0 0 ${film.width} ${film.height}`}
      preserveAspectRatio="none"
      className={`pointer-events-none absolute inset-0 size-full overflow-visible fill-none transition-opacity duration-160 ease-out data-leaving:opacity-0 [&_path]:[stroke-linecap:round] [&_path]:[stroke-linejoin:round] [&_path]:[vector-effect:non-scaling-stroke] ${quiet ? 'opacity-40' : ''}`}
    >
      {/* One shadow: its pieces would be darker where they meet. */}
      <g className="stroke-black opacity-45">
        {pieces.map(({ d, strokeWidth }, place) => (
          <path key={place} d={d} strokeWidth={strokeWidth + 2} />
        ))}
      </g>
      {pieces.map((piece, place) => (
        <path key={place} {...piece} />
      ))}
    </svg>
  );
}
