import type { CameraRow, Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { useStills } from './stills.ts';

interface FacePlace {
  picture: string;
  /** The middle of the face, and how wide a circle around it is, as shares of the picture. */
  x: number;
  y: number;
  width: number;
}

/** Where somebody's face is seen best: among all others, or alone in the middle of a close picture. */
export function facePlace(
  { discs, pictures }: ReturnType<typeof useStills>,
  rows: readonly CameraRow[],
  seat: Seat,
): FacePlace | undefined {
  const close = pictures[rows.find((row) => !row.wide && row.confirmed && row.seat === seat)?.camera ?? ''];
  const disc = discs.find((one) => one.seat === seat);
  const wide = pictures[rows.find((row) => row.wide)?.camera ?? ''];
  if (disc && wide) return { picture: wide, x: disc.x, y: disc.y ?? 0.45, width: 0.3 / discs.length };
  return close ? { picture: close, x: 0.5, y: 0.4, width: 0.36 } : undefined;
}
