import { reducedMotion } from '../../frame/motionPreference.ts';

const growMs = 280;
/** Cards without a row come one after another, the last ones together. */
const late = { ms: 200, stepMs: 24, most: 8 };

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

/** The pictures of the cards come out of the list beside Home: each begins where its row shows the same film. */
export function growCards(grid: HTMLElement): void {
  if (reducedMotion()) return;
  const starts = picturesInList();
  const easing = getComputedStyle(grid).getPropertyValue('--curve-glide');
  let behind = 0;
  for (const card of grid.querySelectorAll<HTMLElement>('[data-session-grid-card]')) {
    const picture = card.querySelector('img');
    const from = starts.get(card.dataset.sessionGridCard!);
    const to = picture?.getBoundingClientRect();
    if (picture && from && to && to.width > 0) {
      grow(picture, from, to, easing, grid);
      continue;
    }
    const delay = Math.min(behind++, late.most) * late.stepMs;
    card.animate([{ opacity: 0, translate: '0 8px' }, {}], { duration: late.ms, delay, easing, fill: 'backwards' });
  }
}

/** Where the list shows a project's picture, by its path. What is scrolled out of sight has no place. */
function picturesInList(): Map<string, Box> {
  const list = document.querySelector('[data-session-list]');
  const seen = list?.getBoundingClientRect();
  const rows = [...(list?.querySelectorAll<HTMLElement>('[data-session-row]') ?? [])];
  return new Map(
    rows.flatMap((row) => {
      const box = row.querySelector('img')?.getBoundingClientRect();
      const isSeen = box && seen && box.height > 2 && box.bottom > seen.top + 2 && box.top < seen.bottom - 2;
      return isSeen ? [[row.dataset.sessionRow!, box] as const] : [];
    }),
  );
}

/** A copy travels: the card itself cannot leave the list that scrolls it. */
function grow(picture: HTMLImageElement, from: Box, to: Box, easing: string, layer: HTMLElement) {
  const copy = picture.cloneNode() as HTMLImageElement;
  copy.loading = 'eager';
  copy.className = 'pointer-events-none fixed z-1 rounded-panel object-cover';
  copy.style.cssText = `left:${to.left}px;top:${to.top}px;width:${to.width}px;height:${to.height}px;transform-origin:0 0`;
  const start = `translate(${from.left - to.left}px, ${from.top - to.top}px) scale(${from.width / to.width})`;
  layer.append(copy);
  picture.style.visibility = 'hidden';
  const end = () => {
    copy.remove();
    picture.style.visibility = '';
  };
  copy.animate([{ transform: start }, { transform: 'none' }], { duration: growMs, easing }).finished.then(end, end);
}
