// Both shapes are two four-sided pieces, so that each point of one has its place in the other.
const paused = 'M53 24L76 36.7L76 61.3L53 74Z M75 36.2L97 49L97 49L75 61.8Z';
const playing = 'M55 24L67 24L67 74L55 74Z M79 24L91 24L91 74L79 74Z';

/** What pressing it does next: two bars while the film plays, a triangle while it rests. One turns into the other. */
export function PlayPauseIcon({ playing: plays }: { playing: boolean }) {
  return (
    <svg aria-hidden width="12" height="12" viewBox="46 21 54 56" className="flex-none">
      <path
        style={{ d: `path("${plays ? playing : paused}")` } as object}
        strokeLinejoin="round"
        className="fill-current stroke-current stroke-[5] transition-[d] duration-280 ease-[cubic-bezier(0.455,0.03,0.515,0.955)] motion-reduce:transition-none"
      />
    </svg>
  );
}
