/*
 * Shows a small pair of clips, source first and result second, taken from the example with the id
 * "footage" among the flag answers. The answer is checked before use, and nothing is drawn unless
 * both clips pass. The motion preference then decides between playing videos and resting pictures.
 */
import type { ReferenceExample } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { useMemo } from 'react';
import { useFlagAnswer } from '../../frame/flags.ts';
import { useMotionPreference } from '../../frame/motionPreference.ts';

interface Clip {
  clip: string;
  still?: string;
}

/**
 * Null and undefined are turned down by the optional chaining. Only `clip` is checked, not
 * `still`.
 */
const isClip = (value: unknown): value is Clip => typeof (value as Clip | undefined)?.clip === 'string';

/** What somebody has filmed, and the film that it became. The maker's examples may have none. */
function footageExample(examples: readonly ReferenceExample[]) {
  // The empty object lets a missing example run into the check below, where both clips are
  // undefined.
  const { result, shape, source }: Partial<ReferenceExample> = examples.find(({ id }) => id === 'footage') ?? {};
  if (!isClip(source) || !isClip(result)) return undefined;
  // A shape that is missing, zero or negative becomes 16 / 9, so `aspectRatio` gets a positive
  // number.
  return { clips: [source, result], shape: typeof shape === 'number' && shape > 0 ? shape : 16 / 9 };
}

const tileLook = 'h-9 rounded-clip bg-stage object-cover';

export function FootageExample() {
  const { referenceExamples } = useFlagAnswer();
  const example = useMemo(() => footageExample(referenceExamples), [referenceExamples]);
  // With "still", a clip that has a still picture becomes an image; one without it stays a video
  // that does not start by itself.
  const isCalm = useMotionPreference() === 'still';
  if (!example) return null;
  return (
    <span aria-hidden data-footage-example className="mt-2.5 flex gap-1 self-start narrow:hidden">
      {example.clips.map(({ clip, still }) =>
        isCalm && still ? (
          <img key={clip} src={still} alt="" className={tileLook} style={{ aspectRatio: example.shape }} />
        ) : (
          // Chromium plays a muted video that begins by itself only while it is seen.
          <video
            key={clip}
            src={clip}
            poster={still}
            preload="auto"
            muted
            loop
            playsInline
            autoPlay={!isCalm}
            className={tileLook}
            style={{ aspectRatio: example.shape }}
          />
        ),
      )}
    </span>
  );
}
