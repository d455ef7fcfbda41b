import { useId } from 'react';

const eye =
  'origin-center transition-[scale,translate] duration-150 [transform-box:fill-box] in-data-[face=sleepy]:[scale:1.15_0.22] in-data-[face=draws]:[translate:0_-5px]';

/**
 * The guide character, at rest. One on a screen. What is around him may say in `data-face` how he looks, and in
 * `data-agent-skin` which coat he wears.
 */
export function Zibbo({ size = 38 }: { size?: number | undefined }) {
  const coat = useId();
  return (
    <svg aria-hidden data-zibbo width={size} height={size} viewBox="0 0 100 100" className="block flex-none">
      <linearGradient id={coat} x1="0.2" y1="0" x2="0.8" y2="1">
        <stop stopColor="var(--coat-top, var(--agent))" />
        <stop offset="0.55" stopColor="var(--coat-middle, var(--agent))" />
        <stop offset="1" stopColor="var(--coat-foot, var(--agent))" />
      </linearGradient>
      <path
        fill={`url(#${coat})`}
        d="M38.4 28.6Q50.0 6.0 61.6 28.6L81.9 68.3Q92.0 88.0 71.0 81.0L54.1 75.4Q50.0 74.0 45.9 75.4L29.0 81.0Q8.0 88.0 18.1 68.3Z"
      />
      <circle cx="50" cy="51" r="17.5" className="fill-film" />
      <g className="fill-agent-eye">
        <circle cx="43.5" cy="54" r="4.3" className={eye} />
        <circle cx="57.5" cy="54" r="4.3" className={`${eye} in-data-[face=winks]:[scale:1.15_0.22]`} />
      </g>
    </svg>
  );
}
