/*
 * Draws falling paper on a canvas. `rain` measures the area, has confettiPieces make the pieces,
 * and draws them frame by frame until the last has landed. The function it returns is the effect's
 * cleanup, so unmounting or a changed `burst` stops the drawing.
 */
import { useEffect, useRef } from 'react';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { confettiPieces, type ConfettiForm, type ConfettiPiece } from './confettiPieces.ts';

const forms = {
  window: { pieces: 140, spread: 1.6, fall: [2.4, 4.2], size: 1, margin: 24 },
  burst: { pieces: 26, spread: 0.3, fall: [0.9, 1.6], size: 0.6, margin: 12 },
} satisfies Record<string, ConfettiForm>;

const colours = [
  'accent',
  'clip-text-edge',
  'clip-caption-edge',
  'clip-video-edge',
  'clip-picture-edge',
  'clip-sound-edge',
];

/** Falls once, over the whole window or, as a `burst`, within the box that it stands in. */
export function Confetti({ burst = false }: { burst?: boolean }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  // With reduced motion nothing is drawn and the canvas stays empty.
  useEffect(() => (reducedMotion() ? undefined : rain(canvas.current!, burst)), [burst]);
  return (
    <canvas
      ref={canvas}
      aria-hidden
      data-confetti={burst ? 'burst' : 'window'}
      className={`pointer-events-none inset-0 size-full ${burst ? 'absolute' : 'award-confetti fixed'}`}
    />
  );
}

function rain(canvas: HTMLCanvasElement, burst: boolean): () => void {
  const form = forms[burst ? 'burst' : 'window'];
  const { height, width } = burst
    ? canvas.parentElement!.getBoundingClientRect()
    : { height: innerHeight, width: innerWidth };
  // The canvas holds device pixels while the drawing counts in CSS pixels: 800 wide at a ratio of
  // 2 makes 1600, and the scale below makes up for it.
  const ratio = devicePixelRatio || 1;
  canvas.width = width * ratio;
  canvas.height = height * ratio;
  const context = canvas.getContext('2d')!;
  context.scale(ratio, ratio);
  const style = getComputedStyle(canvas);
  // A canvas `fillStyle` does not resolve CSS variables, so their values are read here.
  const palette = colours.map((name) => style.getPropertyValue(`--${name}`));
  const pieces = confettiPieces(width, form, palette);
  // The latest landing of all: a delay of 0.5 and a fall of 4 seconds end at 4.5.
  const ends = Math.max(...pieces.map(({ delay, fall }) => delay + fall));
  let begun: number | undefined;
  let frame = requestAnimationFrame(function draw(now) {
    begun ??= now;
    const time = (now - begun) / 1000;
    context.clearRect(0, 0, width, height);
    // Comes after the clearing, so the last frame leaves the canvas empty.
    if (time >= ends) return;
    for (const piece of pieces) drawPiece(context, piece, time - piece.delay, height, form.margin);
    frame = requestAnimationFrame(draw);
  });
  return () => cancelAnimationFrame(frame);
}

function drawPiece(
  context: CanvasRenderingContext2D,
  { colour, fall, h, phase, spin, sway, swayHz, w, x }: ConfettiPiece,
  time: number,
  height: number,
  margin: number,
) {
  // Not yet begun, or already landed.
  if (time < 0 || time > fall) return;
  context.save();
  // Falls from one margin above the area to one below: at a height of 600 and a margin of 24, half
  // the time puts it at 300.
  context.translate(
    x + sway * Math.sin(phase + 2 * Math.PI * swayHz * time * 0.3),
    -margin + (height + 2 * margin) * (time / fall),
  );
  context.rotate(phase + spin * time);
  // It turns over on its way.
  context.scale(1, Math.cos(phase + 2 * Math.PI * swayHz * time * 0.5));
  context.fillStyle = colour;
  context.fillRect(-w / 2, -h / 2, w, h);
  context.restore();
}
