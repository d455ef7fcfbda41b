/** Work without a known amount, in the colour of the words beside it. */
export function Spinner() {
  return (
    <svg
      aria-hidden
      viewBox="0 0 14 14"
      className="size-3.5 flex-none animate-turn fill-none stroke-current stroke-[1.75] motion-reduce:[animation-duration:2.4s]"
    >
      <circle cx="7" cy="7" r="6.125" className="opacity-25" />
      <path d="M2.67 2.67a6.125 6.125 0 0 1 8.66 0" />
    </svg>
  );
}
