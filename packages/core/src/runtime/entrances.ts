import { AWAITED_ATTR } from './contract.ts';
import { realTime } from './realTime.ts';

/** So long the clips of the moment before stay, so that a cut shows no hole. Milliseconds. */
const LONGEST_OVERLAP = 150;
const ENDS = ['seeked', 'error', 'emptied'];

/**
 * Standing videos that come on the screen at another picture than the one they hold. Chromium hands the old picture to the
 * screen as soon as the video is drawn, and drops the new one if it arrives before that has been confirmed. So a video
 * is not drawn until its picture is there.
 */
export function createEntrances(changed: () => void) {
  const awaited = new Set<HTMLMediaElement>();
  let overlap: number | undefined;

  const release = (element: HTMLMediaElement) => {
    if (!awaited.delete(element)) return;
    element.removeAttribute(AWAITED_ATTR);
    for (const name of ENDS) element.removeEventListener(name, arrived);
    if (awaited.size === 0) endOverlap();
  };
  const arrived = ({ target }: Event) => {
    release(target as HTMLMediaElement);
    changed();
  };
  const endOverlap = () => {
    realTime.clearTimeout(overlap);
    overlap = undefined;
  };

  return {
    await(element: HTMLMediaElement) {
      if (awaited.size === 0) {
        overlap = realTime.setTimeout(() => {
          endOverlap();
          changed();
        }, LONGEST_OVERLAP);
      }
      awaited.add(element);
      element.setAttribute(AWAITED_ATTR, '');
      for (const name of ENDS) element.addEventListener(name, arrived);
    },
    release,
    holdsStage: () => overlap !== undefined,
  };
}
