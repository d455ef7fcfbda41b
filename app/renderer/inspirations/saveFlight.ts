/*
 * Flies a small copy of a picture to the list's row and lets the row pulse when it lands. The
 * original stays where it is; the copy lives on the body until its animation ends. Nothing happens
 * without a picture or a row, or when motion is reduced.
 */
import { reducedMotion } from '../frame/motionPreference.ts';

const widest = 160;
const landsAt = 18;

const centreOf = (element: Element) => {
  const { height, left, top, width } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
};

/** Carries a picture that was just saved to the row of the list where it can be found again. */
export function saveFlight(picture: HTMLImageElement | HTMLVideoElement | null | undefined): void {
  const row = document.querySelector<HTMLElement>('[data-inspirations-row]');
  if (!picture || !row || reducedMotion()) return;
  const box = picture.getBoundingClientRect();
  const width = Math.min(widest, box.width);
  // Keeps the proportions: 320 by 240 becomes 160 by 120, and the last scale of 18 / 160 brings it
  // to 18 pixels wide.
  const height = (width * box.height) / box.width;
  const from = centreOf(picture);
  const to = centreOf(row.querySelector('svg') ?? row);
  // The copy starts centred on the picture and scales about its centre, so this shift ends centre
  // on centre.
  const [x, y] = [to.x - from.x, to.y - from.y];

  const copy = new Image();
  copy.src = picture instanceof HTMLVideoElement ? picture.poster : picture.currentSrc || picture.src;
  copy.alt = '';
  Object.assign(copy.style, {
    position: 'fixed',
    left: `${from.x - width / 2}px`,
    top: `${from.y - height / 2}px`,
    width: `${width}px`,
    height: `${height}px`,
    objectFit: 'cover',
    borderRadius: 'var(--r-panel)',
    boxShadow: 'var(--lift-pop)',
    pointerEvents: 'none',
    zIndex: '500',
  });
  document.body.append(copy);
  const flight = copy.animate(
    [
      { transform: 'none', opacity: 1 },
      // It lifts first.
      { transform: `translate(${0.55 * x}px, ${0.35 * y - 28}px) scale(0.42)`, opacity: 1, offset: 0.45 },
      { transform: `translate(${x}px, ${y}px) scale(${landsAt / width})`, opacity: 0 },
    ],
    { duration: 420, easing: 'cubic-bezier(0.5, 0, 0.2, 1)' },
  );
  const land = () => {
    copy.remove();
    row.animate([{ scale: 1 }, { scale: 0.94 }, { scale: 1 }], { duration: 360, easing: 'ease-out' });
  };
  // A cancelled animation rejects; the copy goes then too, without the pulse.
  flight.finished.then(land, () => copy.remove());
}
