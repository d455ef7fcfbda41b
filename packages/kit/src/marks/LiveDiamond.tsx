import { classNames } from '../classNames.ts';

/** The playhead's diamond: whatever carries it is live. It beats while work goes on. */
export function LiveDiamond({ beats = true }: { beats?: boolean | undefined }) {
  return (
    <i
      aria-hidden
      className={classNames(
        'inline-block size-[7px] flex-none rotate-45 rounded-[1.5px] bg-running',
        beats && 'motion-safe:animate-beat',
      )}
    />
  );
}
