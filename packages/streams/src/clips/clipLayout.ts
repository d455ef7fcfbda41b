import type { Bounds, Size } from '@vantora/studio-contracts/units.ts';
import { clipFrame, framesPerSecond } from './clipFrame.ts';

export interface ClipLayout {
  /** Filter chains that end in `[s]`, the upright picture. */
  chains: string[];
  /** Height of the camera's band at the top; 0 without one. */
  camH: number;
}

const usualRatio = 0.4;
const even = (pixels: number) => Math.max(2, Math.round(pixels / 2) * 2);
const rate = `fps=${framesPerSecond},setsar=1,format=yuv420p`;

/** The streamer's face above the game, or the picture alone. */
export function layOutClip(camera: Bounds | null, source: Size, ratio = usualRatio): ClipLayout {
  if (!camera)
    return {
      camH: 0,
      chains: isUpright(source) ? [`[0:v:0]${cover(whole(source), clipFrame)},${rate}[s]`] : alone(source),
    };
  const camH = even(clipFrame.height * ratio);
  const game = { width: clipFrame.width, height: clipFrame.height - camH };
  return {
    camH,
    chains: [
      '[0:v:0]split=2[c0][g0]',
      `[c0]${cover(camera, { width: clipFrame.width, height: camH })}[c]`,
      `[g0]${cover(whole(source), game, camera)}[g]`,
      `[c][g]vstack=inputs=2,${rate}[s]`,
    ],
  };
}

const whole = ({ height, width }: Size): Bounds => ({ left: 0, top: 0, width, height });
const isUpright = ({ height, width }: Size) => width / height < 0.75;

/** The middle of the game as a square, over itself out of focus: nobody sees a fight through a keyhole. */
function alone(source: Size): string[] {
  const { height, width } = clipFrame;
  const blurred = { width: even(width / 8), height: even(height / 8) };
  return [
    '[0:v:0]split=2[b0][m0]',
    `[b0]${cover(whole(source), blurred)},boxblur=6:2,scale=${width}:${height}:flags=bilinear,eq=brightness=-0.18:saturation=0.8,setsar=1[b]`,
    `[m0]${cover(whole(source), { width, height: even(width * 1.1) })}[m]`,
    `[b][m]overlay=0:(H-h)/2,${rate}[s]`,
  ];
}

/** The middle of a part of the picture, as large as the place that it fills. It moves aside for what is shown already. */
function cover({ height, left, top, width }: Bounds, place: Size, shown?: Bounds): string {
  const shape = place.width / place.height;
  const cut = width / height > shape ? { width: height * shape, height } : { width, height: width / shape };
  const size = { width: Math.min(width, even(cut.width)), height: Math.min(height, even(cut.height)) };
  const x = left + (width - size.width) / 2;
  const y = top + (height - size.height) / 2;
  const aside = shown ? stepAside(x, size.width, shown, width) : 0;
  return `crop=${size.width}:${size.height}:${Math.round(x + aside)}:${Math.round(y)},scale=${place.width}:${place.height}:flags=bicubic,setsar=1`;
}

/** Not far: what matters is in the middle of a game. */
function stepAside(x: number, size: number, { left, width }: Bounds, room: number): number {
  const toLeft = left - (x + size);
  const toRight = left + width - x;
  const step = left + width / 2 > x + size / 2 ? Math.min(0, toLeft) : Math.max(0, toRight);
  return Math.abs(step) <= room / 8 ? Math.max(-x, Math.min(room - size - x, step)) : 0;
}
