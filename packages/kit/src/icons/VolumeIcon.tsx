/**
 * Draws a speaker with a cross when it is muted or at zero, one wave for a volume below 0.5 and
 * two from 0.5 on; muting wins, so 0.8 while muted still shows the cross.
 */
interface VolumeIconProps {
  muted: boolean;
  /** 0 to 1. */
  volume: number;
}

/** A speaker with as many waves as it is loud. */
export function VolumeIcon({ muted, volume }: VolumeIconProps) {
  const silent = muted || volume === 0;
  return (
    <svg
      aria-hidden
      width="13"
      height="13"
      viewBox="0 0 24 24"
      strokeLinecap="round"
      strokeLinejoin="round"
      className="flex-none fill-none stroke-current stroke-2"
    >
      <path d="M6 15H4a1 1 0 0 1-1-1v-4a1 1 0 0 1 1-1h2l3.5-4.5A.8.8 0 0 1 11 5v14a.8.8 0 0 1-1.5.5z" />
      {silent ? <path d="m16 10 4 4m0-4-4 4" /> : <path d="M15 8a5 5 0 0 1 0 8" />}
      {!silent && volume >= 0.5 && <path d="M17.7 5a9 9 0 0 1 0 14" />}
    </svg>
  );
}
