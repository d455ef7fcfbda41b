/*
 * Draws the keyframe button beside a value and handles its press and its arrow keys. On each
 * render the keyframes of the chosen thing's animations are narrowed to those that hold one of the
 * given values. If one of them lies at the present moment, a press removes it, unless it is fixed;
 * otherwise a press adds one.
 */
import type { KeyboardEvent } from 'react';
import { PATH_ENDS } from '../../studio/animation/animationEdits.ts';
import { isAtMoment } from '../../studio/animation/layerAnimations.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { MarkButton } from '../rows/MarkButton.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';
import type { Motion } from './useMotion.ts';

interface KeyframeMarkProps {
  label: string;
  motion: Motion;
  /** By the script's names, as they are now. */
  values: Readonly<Record<string, number>>;
}

/** Whether a value has keyframes, and one at the playhead. A press adds or removes that one; the arrows go to the others. */
export function KeyframeMark({ label, motion, values }: KeyframeMarkProps) {
  const { animation, player } = useFilm();
  const { selection, animations, refused } = useChosen();
  const name = label.toLowerCase();
  const frames = animations.flatMap(({ id, isKeyframed, keyframes, path }) =>
    keyframes
      .filter(({ properties }) => Object.keys(values).some((value) => value in properties))
      .map((frame) => {
        const isEnd = path !== undefined && (frame === keyframes[0] || frame === keyframes.at(-1));
        // Null means that the keyframe can be removed. Any other value is the reason why not,
        // which becomes the label of the disabled button. The ends of a path are held even when
        // the animation has keyframes.
        const fixed = isEnd ? PATH_ENDS : isKeyframed ? null : `An animation of ${name} begins or ends here`;
        return { id, fixed, time: frame.time, percentage: frame.percentage };
      }),
  );
  const here = frames.find(({ time }) => isAtMoment(time, motion.time));
  const words = here ? (here.fixed ?? `Remove ${name} keyframe`) : `Add ${name} keyframe`;

  function press() {
    trackPanelControl('button', `${here ? 'Remove' : 'Add'} ${name} keyframe`);
    // All the values go into one keyframe, so the mark for Position writes x and y together.
    if (!here) void animation.addKeyframeAt(selection, motion.time, values);
    else if (here.fixed === null) void animation.removeKeyframe(selection, here.id, here.percentage);
  }
  function go(event: KeyboardEvent) {
    const way = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (way === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    // Times way, what lies ahead is positive in both directions. At 2s with keyframes at 1s, 2s
    // and 5s, the right arrow keeps 3 and the left one keeps 1. The one at the playhead is
    // dropped, or the key would never leave it.
    const ahead = frames.map(({ time }) => (time - motion.time) * way).filter((by) => by > 0 && !isAtMoment(by, 0));
    // Keyframe times are on the composition's clock and the playhead may be on another, so the
    // distance is added and the keyframe's time is not sought directly.
    if (ahead.length > 0) player.seek(player.playhead.time() + Math.min(...ahead) * way);
  }

  return (
    <MarkButton
      label={words}
      isSet={frames.length > 0}
      isHere={here !== undefined}
      refused={refused}
      disabled={here !== undefined && here.fixed !== null}
      onPress={press}
      onKeyDown={go}
    />
  );
}
