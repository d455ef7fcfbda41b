/*
 * Starts a Lottie animation in each element that names a source, and puts every animation the
 * player knows at the film's time. `resolve` fills a map from element to animation, which
 * `lengthOf`, `settled` and `stop` read; `seek` asks the player's own register instead, so it also
 * reaches animations begun by scripts. Nothing runs by itself: a picture changes when `seek` is
 * called, and an animation is passed over until its file has been read.
 */
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { tooLate } from './readiness.ts';

interface LottieAnimation {
  wrapper: Element;
  totalFrames: number;
  frameRate: number;
  /**
   * A count other than zero is truthy, so `seek` repeats such an animation without end.
   */
  loop: boolean | number;
  isLoaded: boolean;
  goToAndStop: (milliseconds: number) => void;
  addEventListener: (name: string, heard: () => void) => void;
  destroy: () => void;
}
interface LottiePlayer {
  loadAnimation: (options: object) => LottieAnimation;
  getRegisteredAnimations: () => LottieAnimation[];
}

interface Parts {
  page: Document;
  clipStartOf: (element: Element) => number;
  /** Lengths have become known. */
  loaded: () => void;
  tell: (sentence: string) => void;
}

/** Lottie animations: those that `data-lottie-src` names, and those that the film's scripts have begun themselves. */
export function createLottie({ page, clipStartOf, loaded, tell }: Parts) {
  const own = new Map<Element, { source: string; animation: LottieAnimation; settled: Promise<void> }>();
  // Looked up anew at each call, since the player's script may set it on the window later.
  const player = () => (page.defaultView as unknown as { lottie?: LottiePlayer } | null)?.lottie;
  // With no frames and no rate, 0 / 0 gives NaN, which becomes 0 here.
  const secondsOf = ({ totalFrames, frameRate }: LottieAnimation) => totalFrames / frameRate || 0;

  return {
    resolve() {
      for (const container of page.querySelectorAll(`[${names.lottieSource}]`)) {
        const source = container.getAttribute(names.lottieSource)!;
        const known = own.get(container);
        // May be called again and again: an unchanged source keeps its animation, and without a
        // player nothing is noted, so a later call tries again.
        if (known?.source === source || !player()) continue;
        // The source has changed; the old drawing has to go before another is begun in the same
        // container.
        known?.animation.destroy();
        const path = new URL(source, page.baseURI).href;
        const animation = player()!.loadAnimation({ container, path, renderer: 'svg', loop: false, autoplay: false });
        const done = new Promise<void>((resolve) => {
          animation.addEventListener('DOMLoaded', resolve);
          animation.addEventListener('data_failed', () => {
            tell(`The animation "${source}" could not be loaded.`);
            // A failure resolves too, so that nobody waits for a file that will not come.
            resolve();
          });
        });
        own.set(container, { source, animation, settled: Promise.race([done, tooLate(page)]) });
        // Waits for `done` and not for the race, so a file that comes after the time limit is
        // still reported.
        void done.then(loaded);
      }
    },
    /** At its end an animation keeps its last picture, unless it was begun as a loop. */
    seek(time: number, isPlaying: boolean) {
      for (const animation of player()?.getRegisteredAnimations() ?? []) {
        const seconds = secondsOf(animation);
        if (!animation.isLoaded || seconds === 0) continue;
        const passed = Math.max(0, time - clipStartOf(animation.wrapper));
        // Half a frame before the end, so inside the last picture. With 60 frames at 30 a second,
        // the length is 2 and this is about 1.983, frame 59.5; at 2 it would be frame 60, past the
        // last one, 59.
        const last = seconds - 0.5 / animation.frameRate;
        // Four seconds after the clip's start, that animation stands at 1.983 seconds, or at 4 % 2
        // = 0 as a loop. The player counts in milliseconds.
        animation.goToAndStop((animation.loop ? passed % seconds : Math.min(passed, last)) * 1000);
        if (!isPlaying) layOutAnew(animation.wrapper);
      }
    },
    /** Null for all but animations whose file has been read. */
    lengthOf(element: Element): number | null {
      const found = own.get(element);
      return found?.animation.isLoaded ? secondsOf(found.animation) : null;
    },
    settled: () => Promise.all([...own.values()].map(({ settled }) => settled)),
    stop() {
      // Animations that the film's scripts have begun are left to them.
      for (const { animation } of own.values()) animation.destroy();
    },
  };
}

/** The browser may go on cutting shapes by clips as these were before. */
function layOutAnew(wrapper: Element) {
  const drawing = wrapper.querySelector<SVGSVGElement>(':scope > svg:has(clipPath, mask)');
  if (!drawing) return;
  const { display } = drawing.style;
  drawing.style.display = 'none';
  // Reading the box forces a layout while the drawing is hidden. Without it the two changes of
  // `display` would cancel out and nothing would be laid out again.
  drawing.getBoundingClientRect();
  drawing.style.display = display;
}
