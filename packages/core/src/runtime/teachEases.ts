import { easeCurveOf, type EaseCurve } from '../gsap/eases.ts';
import type { BeatingLibrary } from './filmClock.ts';

interface TimelineLibrary extends BeatingLibrary {
  registerEase?: (name: string, ease: EaseCurve) => void;
}

/** What each name means without its brackets, and where they hold something that cannot be read. */
const USUAL = {
  hold: 'hold',
  spring: 'spring(0.4)',
  wiggle: 'wiggle(6, easeOut)',
  'cubic-bezier': 'cubic-bezier(0.25, 0.1, 0.25, 1)',
};

export function teachEases(library: TimelineLibrary): void {
  for (const [name, text] of Object.entries(USUAL)) {
    const usual = easeCurveOf(text)!;
    const config = (...given: unknown[]) => easeCurveOf(`${name}(${given.join()})`) ?? usual;
    library.registerEase?.(name, Object.assign(usual, { config }));
  }
}

/** The library is loaded after the runtime, and a tween that shows at once reads its ease as soon as it is made. */
export function onLibraryArrival(page: Window, arrived: (library: TimelineLibrary) => void): void {
  let library = (page as { gsap?: TimelineLibrary }).gsap;
  if (library) arrived(library);
  Object.defineProperty(page, 'gsap', {
    configurable: true,
    enumerable: true,
    get: () => library,
    set(next: TimelineLibrary | undefined) {
      library = next;
      if (next) arrived(next);
    },
  });
}
