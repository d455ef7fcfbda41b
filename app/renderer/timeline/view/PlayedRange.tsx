import { usePlayer } from '../../studio/FilmContext.ts';

/** The stretch between the in and the out point, which is all that plays. */
export function PlayedRange() {
  const range = usePlayer((player) => player.range);
  const duration = usePlayer((player) => player.duration);
  if (!range) return null;
  const end = Math.min(range.end, duration);
  return (
    <i
      data-timeline-played
      className="pointer-events-none absolute bottom-0 h-1 border-x-2 border-ink bg-ink/25"
      style={{
        left: `calc(var(--pps) * ${range.start} * 1px)`,
        width: `calc(var(--pps) * ${end - range.start} * 1px)`,
      }}
    />
  );
}
