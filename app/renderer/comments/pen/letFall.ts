import { reducedMotion } from '../../frame/motionPreference.ts';

/** Lines that are thrown away fall off the picture. Called while they are still on it. */
export function letFall(lines: Iterable<Element>): void {
  if (reducedMotion()) return;
  for (const line of lines) {
    const copy = line.cloneNode(true) as HTMLElement;
    copy.dataset.penGone = '';
    delete copy.dataset.heldStroke;
    line.closest('[data-comment-layer]')!.append(copy);
    const fall = { transform: 'translateY(26px) scale(0.985)', opacity: 0 };
    const { finished } = copy.animate([{}, fall], {
      duration: 190,
      easing: 'cubic-bezier(0.4, 0, 1, 1)',
      fill: 'forwards',
    });
    const remove = () => copy.remove();
    finished.then(remove, remove);
  }
}
