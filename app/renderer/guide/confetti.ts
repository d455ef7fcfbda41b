/*
 * Scatters short-lived squares around a point, each with its own animation and nothing shared
 * between them. Colours repeat in turn, so ten pieces show each of the five twice.
 */
import type { Point } from '@vantora/studio-contracts/units.ts';

const COLOURS = ['video', 'picture', 'text', 'sound', 'caption'].map((kind) => `var(--clip-${kind}-edge)`);

/** Small squares that fly up from a point of the window, and fall. */
export function burstConfetti({ x, y }: Point, count = 9): void {
  for (let place = 0; place < count; place += 1) {
    const piece = document.createElement('i');
    piece.className = 'pointer-events-none fixed z-(--layer-guide-cursor) size-[7px] rounded-[1.5px]';
    piece.style.cssText = `left:${x}px;top:${y}px;background:${COLOURS[place % COLOURS.length]!}`;
    document.body.append(piece);
    // Even steps around the circle, each pushed on by up to 0.6 radians so that the ring looks
    // irregular.
    const angle = (2 * Math.PI * place) / count + Math.random() * 0.6;
    const far = 38 + Math.random() * 46;
    const [right, down] = [Math.cos(angle) * far, Math.sin(angle) * far];
    const flight = piece.animate(
      [
        { transform: 'none', opacity: 1 },
        { transform: `translate(${right}px, ${down - 18}px) rotate(300deg)`, opacity: 1, offset: 0.55 },
        { transform: `translate(${right * 1.2}px, ${down + 26}px) rotate(420deg)`, opacity: 0 },
      ],
      { duration: 650, easing: 'cubic-bezier(0.2, 0.7, 0.3, 1)' },
    );
    // Cancelling also removes the piece, or it would stay on the page.
    flight.onfinish = flight.oncancel = () => piece.remove();
  }
}
