import type { Box } from '@vantora/studio-contracts/units.ts';

const look =
  'pointer-events-none fixed top-0 left-0 z-(--layer-nib) rounded-[4px] opacity-0 transition-opacity duration-(--time-leave) shadow-[0_0_0_1.5px_var(--accent),0_0_0_2.5px_rgb(0_0_0/0.24)] data-seen:opacity-100';
const nameLook =
  'absolute bottom-full -left-[1.5px] hidden rounded-t-[4px] bg-accent px-1.5 text-micro font-medium text-on-accent not-italic in-data-acted-now:block';
/** Pixels of the window around what has changed. */
const AIR = 4;

/** Frames around changed things on the picture, by number. */
export function createFrames(count: number) {
  const frames = Array.from({ length: count }, () => {
    const frame = document.createElement('i');
    frame.ariaHidden = 'true';
    frame.dataset.changeFrame = '';
    frame.className = look;
    const name = frame.appendChild(document.createElement('span'));
    name.className = nameLook;
    name.textContent = 'Zibbo';
    return frame;
  });
  document.body.append(...frames);
  return {
    /** Null hides it where it is. `isActed`: Zibbo is there, and it bears his name. */
    show(number: number, box: Box | null, isActed: boolean): void {
      const frame = frames[number]!;
      frame.toggleAttribute('data-acted-now', isActed);
      frame.toggleAttribute('data-seen', box !== null);
      if (!box) return;
      frame.style.translate = `${box.x - AIR}px ${box.y - AIR}px`;
      frame.style.width = `${box.width + 2 * AIR}px`;
      frame.style.height = `${box.height + 2 * AIR}px`;
    },
    remove: () => frames.forEach((frame) => frame.remove()),
  };
}
