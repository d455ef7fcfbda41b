import { PAGE_GLOBALS } from '../marks.ts';

/** What a film's script draws by itself, listed in the page for whoever moves it. */
interface SeekableAnimation {
  seek: (milliseconds: number) => unknown;
}

/**
 * CSS and Web animations, held paused and moved with the film. `clipStartOf` tells when the clip that an element belongs
 * to enters, from where its animations count.
 */
export function createAnimations(page: Document, clipStartOf: (element: Element) => number) {
  /** Film seconds at which each animation began. Finished ones leave the document's own list, so they are kept here. */
  const held = new Map<Animation, number>();
  let mayHaveNew = true;

  const begun = () => {
    mayHaveNew = true;
  };
  page.addEventListener('animationstart', begun, true);
  page.addEventListener('transitionrun', begun, true);

  const collect = () => {
    mayHaveNew = false;
    for (const animation of page.getAnimations()) {
      if (held.has(animation) || animation.timeline !== page.timeline) continue;
      // Every picture depends on its time alone, never on what was shown before: a change takes effect at once.
      if (animation instanceof CSSTransition) animation.finish();
      else {
        const target = targetOf(animation);
        if (target) held.set(animation, clipStartOf(target));
        animation.pause();
      }
    }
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
      for (const other of others() ?? []) other.seek(time * 1000);
    },
    stop() {
      page.removeEventListener('animationstart', begun, true);
      page.removeEventListener('transitionrun', begun, true);
    },
  };
}

const targetOf = (animation: Animation) => (animation.effect as KeyframeEffect | null)?.target;
