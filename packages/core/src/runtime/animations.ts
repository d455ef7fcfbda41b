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

  const collect = (time: number, playing: boolean) => {
    mayHaveNew = false;
    for (const animation of page.getAnimations()) {
      if (held.has(animation) || animation.timeline !== page.timeline) continue;
      // A transition answers a change just made. While the film stands still nothing may move, so it ends at once.
      if (animation instanceof CSSTransition) {
        if (!playing) animation.finish();
        continue;
      }
      const target = (animation.effect as KeyframeEffect | null)?.target;
      if (!target) continue;
      const alreadyRun = Number(animation.currentTime ?? 0) / 1000;
      held.set(animation, playing ? time - alreadyRun : clipStartOf(target));
      animation.pause();
    }
  };

  return {
    /** The document has changed, so that new animations may run in it. */
    begun,
    seek(time: number, playing: boolean) {
      if (mayHaveNew || !playing) collect(time, playing);
      for (const [animation, start] of held) {
        const target = (animation.effect as KeyframeEffect | null)?.target;
        if (!target?.isConnected || animation.playState === 'idle') held.delete(animation);
        else animation.currentTime = (time - start) * 1000;
      }
    },
    stop() {
      page.removeEventListener('animationstart', begun, true);
      page.removeEventListener('transitionrun', begun, true);
    },
  };
}
