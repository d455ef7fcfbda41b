import { PAGE_GLOBALS } from '../marks.ts';
import { createMovingPictures } from './movingPictures.ts';
import { createMovingStyles } from './movingStyles.ts';
import { findShadowTrees, hostOf } from './shadowTrees.ts';

/** What a film's script draws by itself, listed in the page for whoever moves it. */
interface SeekableAnimation {
  seek: (milliseconds: number) => unknown;
}

const BEGINNINGS = ['animationstart', 'transitionrun', 'beginEvent'];
const MOVING_IN_SVG = 'animate, animateMotion, animateTransform, set';

/**
 * All that a browser moves by itself, held paused and moved with the film: CSS and Web animations, those written in SVG,
 * and animated pictures. `clipStartOf` tells when the clip that an element belongs to enters, from where its motion counts.
 */
export function createAnimations(page: Document, clipStartOf: (element: Element) => number) {
  /** Film seconds at which each animation began. Finished ones leave the document's own list, so they are kept here. */
  const held = new Map<Animation, number>();
  const drawings = new Map<SVGSVGElement, number>();
  const pictures = createMovingPictures(page, clipStartOf);
  let mayHaveNew = true;

  const begun = () => {
    mayHaveNew = true;
  };
  const listen = (tree: Document | ShadowRoot) => {
    for (const name of BEGINNINGS) tree.addEventListener(name, begun, true);
  };
  listen(page);
  const shadowTrees = findShadowTrees(page, listen);
  const startOf = (element: Element) => clipStartOf(hostOf(element));
  const allTrees = () => [page, ...shadowTrees()];
  const styles = createMovingStyles(page, startOf, allTrees);

  const collect = () => {
    mayHaveNew = false;
    const trees = allTrees();
    for (const animation of trees.flatMap((tree) => tree.getAnimations())) {
      if (held.has(animation) || animation.timeline !== page.timeline) continue;
      // Every picture depends on its time alone, never on what was shown before: a change takes effect at once.
      if (animation instanceof CSSTransition) animation.finish();
      else {
        const target = targetOf(animation);
        if (target) held.set(animation, startOf(target));
        animation.pause();
      }
    }
    drawings.clear();
    for (const moving of trees.flatMap((tree) => [...tree.querySelectorAll<SVGElement>(MOVING_IN_SVG)])) {
      const drawing = outermost(moving);
      if (drawing) drawings.set(drawing, startOf(drawing));
    }
    pictures.resolve();
    styles.resolve();
  };

  const others = () =>
    (page.defaultView as unknown as { [PAGE_GLOBALS.anime]?: SeekableAnimation[] })[PAGE_GLOBALS.anime];

  return {
    /** The document has changed, so that new animations may run in it. */
    begun,
    seek(time: number, playing: boolean) {
      if (mayHaveNew || !playing) collect();
      for (const [animation, start] of held) {
        if (!targetOf(animation)?.isConnected || animation.playState === 'idle') held.delete(animation);
        else animation.currentTime = (time - start) * 1000;
      }
      for (const [drawing, start] of drawings) {
        drawing.pauseAnimations();
        drawing.setCurrentTime(Math.max(0, time - start));
      }
      pictures.seek(time);
      styles.seek(time);
      for (const other of others() ?? []) other.seek(time * 1000);
    },
    /** After the film's clips are shown and hidden. */
    follow: pictures.follow,
    /** Animated pictures show their moment. */
    settled: () => Promise.all([pictures.settled(), styles.settled()]),
    stop() {
      for (const name of BEGINNINGS) page.removeEventListener(name, begun, true);
    },
  };
}

const targetOf = (animation: Animation) => (animation.effect as KeyframeEffect | null)?.target;

/** A drawing within a drawing moves by the clock of the outer one. */
function outermost(element: SVGElement): SVGSVGElement | null {
  const outer = element.ownerSVGElement;
  return outer ? outermost(outer) : element instanceof SVGSVGElement ? element : null;
}
