/** Zibbo looks over the edge of the sheet, towards the words, unless he has gone to tell of an update. */
export function PeekingZibbo() {
  return (
    <svg
      width="66"
      height="66"
      viewBox="0 0 100 100"
      aria-hidden
      className="absolute -top-[46px] right-[30px] -z-10 -rotate-12 [:root:has([data-zibbo-update])_&]:hidden"
    >
      <path
        fill="var(--agent)"
        d="M38.4 28.6Q50.0 6.0 61.6 28.6L81.9 68.3Q92.0 88.0 71.0 81.0L54.1 75.4Q50.0 74.0 45.9 75.4L29.0 81.0Q8.0 88.0 18.1 68.3Z"
      />
      <circle cx="50" cy="51" r="17.5" fill="#fffdf8" />
      <g fill="#14231c">
        <circle cx="39.5" cy="54.5" r="4.3" />
        <circle cx="53.5" cy="54.5" r="4.3" />
      </g>
    </svg>
  );
}
