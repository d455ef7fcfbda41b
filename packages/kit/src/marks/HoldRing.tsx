/** Lies over a button that is being held, and closes once it has been held long enough. */
export function HoldRing({ milliseconds }: { milliseconds: number }) {
  const outline = { x: 0, y: 0, width: '100%', height: '100%', rx: 12, pathLength: 1 };
  return (
    <svg
      aria-hidden
      data-hold-ring
      className="pointer-events-none absolute inset-0 size-full overflow-visible fill-none stroke-current stroke-[1.5] motion-reduce:hidden"
    >
      <rect {...outline} className="opacity-20" />
      <rect
        {...outline}
        className="transition-[stroke-dashoffset] ease-linear [stroke-dasharray:1] [stroke-dashoffset:0] starting:[stroke-dashoffset:1]"
        style={{ transitionDuration: `${milliseconds}ms` }}
      />
    </svg>
  );
}
