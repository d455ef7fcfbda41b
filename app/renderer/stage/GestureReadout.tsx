interface GestureReadoutProps {
  /** Each a name and a value: `X 120`. */
  parts: readonly string[];
  /** Screen pixels, from the film's corner. */
  left: number;
  top: number;
}

/** What the hand makes of a thing, in numbers, under its box. */
export function GestureReadout({ parts, left, top }: GestureReadoutProps) {
  return (
    <div
      aria-hidden
      data-dom-edit-gesture-readout="true"
      className="pointer-events-none absolute z-2 flex -translate-x-1/2 divide-x divide-line rounded-control bg-raised py-1 text-tool whitespace-nowrap text-ink shadow-pop"
      style={{ left, top }}
    >
      {parts.map((part) => {
        const [name, ...value] = part.split(' ');
        return (
          <span key={name} className="flex gap-1.5 px-2">
            <span className="text-ink-3">{name}</span>
            <span className="min-w-[4ch] text-right tabular-nums">{value.join(' ')}</span>
          </span>
        );
      })}
    </div>
  );
}
