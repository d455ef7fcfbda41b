/** A small turning arc that keeps its own colours, for rows and marks. `Spinner` takes those of the words. */
export function SmallSpinner({ size = 15 }: { size?: number | undefined }) {
  return (
    <svg
      aria-hidden
      width={size}
      height={size}
      viewBox="0 0 16 16"
      className="flex-none animate-turn fill-none stroke-[2.2] motion-reduce:animate-none"
    >
      <circle cx="8" cy="8" r="6" className="stroke-press" />
      <path d="M8 2a6 6 0 0 1 6 6" strokeLinecap="round" className="stroke-ink-2" />
    </svg>
  );
}
