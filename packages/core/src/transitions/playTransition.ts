import type { Transition } from './findTransitions.ts';
import type { TransitionName } from './transitions.data.ts';

/**
 * One clip's part in a transition. A keyframe that is missing is the clip's own look then, whatever its film makes of it.
 */
interface Part {
  who: 'incoming' | 'outgoing';
  frames: Keyframe[];
  /** Shares of the transition's time; all of it where it says nothing. */
  from?: number;
  to?: number;
  easing?: string;
}

/** Browsers do not blend masks, so one is written for each of so many moments. */
const MASKS = 64;
const SLATS = 6;
const white = 'contrast(0) brightness(2)';
const steady = 'cubic-bezier(0.45, 0, 0.55, 1)';

const gone = (offset: 0 | 1): Keyframe[] => [{ opacity: 0, offset }];
const hidden: Keyframe[] = [{ opacity: 0 }, { opacity: 0 }];

/** The clip in front appears or goes; the other one is only seen where it is not covered, so it may leave late. */
const fade = (isInFront: boolean): Part[] =>
  isInFront
    ? [
        { who: 'incoming', frames: gone(0) },
        { who: 'outgoing', frames: gone(1), from: 0.85 },
      ]
    : [
        { who: 'outgoing', frames: gone(1) },
        { who: 'incoming', frames: gone(0), to: 0.15 },
      ];

/** `maskAt` shows the `seen` part of a clip at a percentage of the way. */
const uncover = (isInFront: boolean, maskAt: (share: number, seen: string, unseen: string) => string): Part[] => {
  const colours = ['#000', 'transparent'] as const;
  const [seen, unseen] = isInFront ? colours : colours.toReversed();
  const frames = Array.from({ length: MASKS + 1 }, (_, step) => ({
    maskImage: maskAt((step / MASKS) * 100, seen!, unseen!),
  }));
  return [{ who: isInFront ? 'incoming' : 'outgoing', frames, easing: steady }];
};

const through = (filter: string): Part[] => [
  { who: 'outgoing', frames: [{ filter, offset: 1 }], to: 0.5 },
  { who: 'outgoing', frames: hidden, from: 0.5 },
  { who: 'incoming', frames: hidden, to: 0.5 },
  { who: 'incoming', frames: [{ filter, offset: 0 }], from: 0.5 },
];

/** `width`: pixels of the picture, which a blur has to know. */
const looks: Record<TransitionName, (isInFront: boolean, width: number) => Part[]> = {
  'cross-fade': fade,
  wipe: (isInFront) =>
    uncover(isInFront, (share, seen, unseen) => `linear-gradient(90deg, ${seen} ${share}%, ${unseen} ${share}%)`),
  push: () => [
    { who: 'incoming', frames: [{ translate: '100% 0', offset: 0 }], easing: steady },
    { who: 'outgoing', frames: [{ translate: '-100% 0', offset: 1 }], easing: steady },
  ],
  'through-white': () => through(white),
  'through-black': () => through('brightness(0)'),
  'lamp-sweep': (isInFront) => [
    ...uncover(
      isInFront,
      (share, seen, unseen) => `linear-gradient(100deg, ${seen} ${share * 1.5 - 50}%, ${unseen} ${share * 1.5}%)`,
    ),
    { who: 'incoming', frames: [{ filter: 'brightness(1.8)', offset: 0 }] },
  ],
  blur: (isInFront, width) => [
    ...fade(isInFront),
    { who: 'outgoing', frames: [{ filter: `blur(${width / 48}px)`, offset: 1 }] },
    { who: 'incoming', frames: [{ filter: `blur(${width / 48}px)`, offset: 0 }] },
  ],
  iris: (isInFront) =>
    uncover(
      isInFront,
      (share, seen, unseen) => `radial-gradient(circle farthest-corner, ${seen} ${share}%, ${unseen} ${share}%)`,
    ),
  slats: (isInFront) =>
    uncover(
      isInFront,
      (share, seen, unseen) =>
        `repeating-linear-gradient(90deg, ${seen} 0 ${share / SLATS}%, ${unseen} ${share / SLATS}% ${100 / SLATS}%)`,
    ),
};

/**
 * The animations, paused, that let one clip give way to the other. Each counts from its clip's start, as all animations of
 * a film do. `isInFront`: the second clip is drawn over the first.
 */
export function playTransition(transition: Transition, isInFront: boolean): Animation[] {
  const width = transition.incoming.element.clientWidth;
  return looks[transition.name](isInFront, width).map((part) => play(part, transition));
}

function play({ who, frames, from = 0, to = 1, easing = 'linear' }: Part, transition: Transition): Animation {
  const { element, start } = transition[who];
  const seconds = transition.end - transition.start;
  const animation = element.animate(frames, {
    delay: (transition.start + seconds * from - start) * 1000,
    duration: seconds * (to - from) * 1000,
    easing,
  });
  animation.pause();
  return animation;
}
