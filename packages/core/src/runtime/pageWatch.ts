import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';

const TIMED = `[${names.start}], video, audio`;

/**
 * Calls `changed` when times, media or timed elements of the page have changed, by whomever, and `mediaAdded` for each new
 * medium before it has begun to load.
 */
export function watchPage(
  page: Document,
  changed: () => void,
  mediaAdded: (element: HTMLMediaElement) => void,
): () => void {
  const isTimed = (node: Node) =>
    node instanceof Element && (node.matches(TIMED) || node.querySelector(TIMED) !== null);
  const observer = new MutationObserver((records) => {
    const matters = records.some(
      (record) => record.type === 'attributes' || [...record.addedNodes, ...record.removedNodes].some(isTimed),
    );
    if (!matters) return;
    changed();
    for (const node of records.flatMap((record) => [...record.addedNodes])) {
      if (node instanceof HTMLMediaElement) mediaAdded(node);
      else if (node instanceof Element) node.querySelectorAll<HTMLMediaElement>('video, audio').forEach(mediaAdded);
    }
  });
  observer.observe(page, {
    subtree: true,
    childList: true,
    attributeFilter: [
      names.start,
      names.duration,
      names.derivedEnd,
      names.mediaStart,
      names.playbackStart,
      names.playbackRate,
      names.volume,
      names.fadeIn,
      names.fadeOut,
      names.hidden,
      names.trackIndex,
      names.transition,
      names.transitionSeconds,
      names.compositionId,
      names.automation,
      names.effects,
      names.beats,
      names.colorGrading,
      names.colorGroup,
      names.visualEffects,
      names.motionBlur,
      names.motionBlurShutter,
      'src',
      'muted',
      'loop',
    ],
  });
  // A clip without a written length lasts as long as its file.
  const lengthKnown = ({ target }: Event) => {
    if (target instanceof Element && !target.hasAttribute(names.duration)) changed();
  };
  page.addEventListener('durationchange', lengthKnown, true);
  return () => {
    observer.disconnect();
    page.removeEventListener('durationchange', lengthKnown, true);
  };
}
